#include "tuning/catalogue/FactoryEngines.h"

namespace Torvane::Tuning {

void FactoryEngines::AddBuiltin(const Text& id, const JsonValue& profile, const EngineBuild& build) {
    BuiltinIds.push_back(id);
    EngineIds.push_back(id);
    FactoryEngineProfiles.Set(id, profile);
    FactoryEngineBuilds.Set(id, build);
}

void FactoryEngines::AddCatalogModel(const Text& id, const JsonValue& model) {
    CatalogIds.push_back(id);
    EngineIds.push_back(id);
    CatalogModels.Set(id, model);
    FactoryEngineProfiles.Set(id, model["profile"]);
    FactoryEngineBuilds.Set(id, EngineBuild::FromJson(model["factoryEngineBuild"]));
    TransmissionProfiles.Set(id, model["transmission"]);
}

}  // namespace Torvane::Tuning
