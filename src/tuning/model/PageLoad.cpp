#include "physics/values/Js.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "tuning/model/TuningModel.h"

// A new tune, filled from the catalogue.
namespace Torvane::Tuning {

using namespace Physics;

namespace {

std::optional<Text> OptionalText(const JsonValue& value) {
    if (Js::IsNullish(value)) return {};
    return value.String();
}

/// The custom engine starts as the tables describe it, not as its factory build.
EngineBuild CustomEngine(const TuningCatalog& catalog) {
    const JsonValue factory = catalog.FactoryEngineBuilds.At("custom").ToJson();
    return EngineBuild::FromJson(Js::Spread({factory, catalog.CustomEngineBuild()}).Set("fuelHeatingValueMjKg", 43));
}

void LoadTables(const TuningCatalog& catalog, TuneState& state) {
    const JsonValue& tables = catalog.Tables;
    for (const auto& [id, vehicle] : tables["transmissionProfiles"].Properties())
        state.VehicleTuningByEngine.Set(id, TuningModel::CloneTransmission(vehicle));
    for (const auto& [id, tune] : tables["engineTuning"].Properties()) state.EngineTuning.Set(id, EngineTune::FromJson(tune));
    for (const auto& [id, size] : tables["engineGeometry"].Properties())
        state.EngineGeometry.Set(id, GeometrySetting::FromJson(size));
    for (const auto& [id, mode] : tables["inductionModeByEngine"].Properties())
        state.InductionModeByEngine.Set(id, mode.String());
    state.AcousticSettings = AcousticSettings::FromJson(tables["acousticSettings"]);
    state.AutomaticTransmission = AutomaticTransmission::FromJson(tables["automaticTransmission"]);
    state.FaultChallenge = FaultChallenge::FromJson(tables["faultChallenge"]);
    for (const auto& [id, control] : catalog.DomControls().Properties())
        state.Ranges.Set(id, RangeControl(id, OptionalText(control["min"]), OptionalText(control["max"]),
                                          OptionalText(control["step"]), OptionalText(control["value"])));
    state.ExhaustLayoutSelect = catalog.DomSelects()["exhaustLayout"]["value"].String();
    state.HeaderLayoutSelect = catalog.DomSelects()["headerLayout"]["value"].String();
}

void LoadCatalogEngine(const JsonValue& model, const Text& id, EngineRecords& records) {
    const JsonValue profile = model["profile"], build = model["engineBuild"];
    records.EngineBuildByEngine.Set(id, EngineBuild::FromJson(build));
    records.VehicleTuningByEngine.Set(id, VehicleTuning(model["transmission"].DeepClone()));
    records.EngineTuning.Set(id, {Js::Num(profile, "defaultIdle"), Js::Num(profile, "defaultRedline")});
    records.EngineGeometry.Set(id, {build["boreMm"].Number(), build["strokeMm"].Number()});
    records.InductionModeByEngine.Set(id, "stock");
}

}  // namespace

TuningModel::TuningModel(const TuningCatalog& catalog, TuneState state) : Catalog(catalog), State(std::move(state)) {}

TuningModel TuningModel::CreateDefault(const TuningCatalog& catalog) {
    TuningModel model(catalog, {});
    model.InitializePageLoad();
    return model;
}

void TuningModel::InitializePageLoad() {
    for (const Text& id : Catalog.BuiltinIds) State.EngineBuildByEngine.Set(id, Catalog.FactoryEngineBuilds.At(id));
    State.EngineBuildByEngine.Set("custom", CustomEngine(Catalog));
    LoadTables(Catalog, State);
    for (const Text& id : Catalog.CatalogIds) LoadCatalogEngine(Catalog.CatalogModels.At(id), id, State);
    for (const Text& id : Catalog.EngineIds) {
        State.EngineProfiles.Set(id, Catalog.FactoryEngineProfiles.At(id).DeepClone());
        State.EngineBuildDirtyByEngine.Set(id, id == "custom");
        State.ReinforcementByEngine.Set(id, {});
        State.ComponentMaterialsByEngine.Set(id, {});
        State.DurabilityModeByEngine.Set(id, "demo");
    }
    State.EngineType = "v8";
    State.PhysicsVe = 0.46;

    ResetAllLifetimeStates();
    UpdateEngineProfileUi();
    ApplyLifetimeMode("off");
}

TuningModel::SimulationInput TuningModel::Configure(const TuningCatalog& catalog, const TuneState& state,
                                                    const std::optional<Text>& engineId) {
    TuningModel model(catalog, state.Clone());
    if (engineId && *engineId != model.State.EngineType) model.SelectEngine(*engineId);
    return {model.Configuration(), model.ReadControls()};
}

}  // namespace Torvane::Tuning
