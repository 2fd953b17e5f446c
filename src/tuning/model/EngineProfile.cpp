#include "physics/values/Js.h"
#include "physics/values/JsMath.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "tuning/model/CustomLayouts.h"
#include "tuning/model/TuningModel.h"

// The effective profile of an engine: its factory's, with the structure of an edited build laid over it.
namespace Torvane::Tuning {

using namespace Physics;

namespace {

/// A rotary engine stays one when its build is edited: the profile made from that build counts two cylinders a rotor.
void ApplyRotaryIdentity(const TuningCatalog& catalog, const JsonValue& profile, const JsonValue& factory,
                         const EngineBuild& build) {
    const double rotors = TuningModel::RotorCount(build);
    const std::string words = RotorsText(rotors).Str(), label = Js::ToStr(factory["label"]).Str();
    const JsonValue firing = TuningModel::RotaryFiringMap(rotors, catalog.MaxVisualCylinders);
    profile.Set("geometryKind", "rotary")
        .Set("layout", "rotary")
        .Set("customLayout", "rotary")
        .Set("unconventional", false)
        .Set("physicalRotors", rotors)
        .Set("eventsPerShaftRev", JsMath::Max(1, JsMath::Trunc(build.Cylinders)) * 0.5)
        .Set("firing", firing)
        .Set("visualCylinders", firing.Count())
        .Set("appFactoryDisplacementL", factory["displacementL"])
        .Set("displacementL", Js::Num(profile, "displacementL") * 0.5)
        .Set("footer", label + " · " + words + "开放调校")
        .Set("firingTitle", "实时" + words + "相位图")
        .Set("firingMeta", words + " · 偏心轴 " + Js::ToFixed(360 / rotors, 0) + "° 相位 · 转子转速为偏心轴 1/3");
}

}  // namespace

bool TuningModel::KeepsRotary(const TuningCatalog& catalog, const JsonValue& factoryProfile, const EngineBuild& build) {
    return catalog.AppBehavior.RotaryOpenTuning && build.Layout == "inline" && Js::Is(factoryProfile, "geometryKind", "rotary");
}

bool TuningModel::KeepsRotary(std::string_view id) const {
    const JsonValue* factory = Catalog.FactoryEngineProfiles.Find(id);
    return factory && KeepsRotary(Catalog, *factory, CurrentEngineBuild(id));
}

JsonValue TuningModel::ComposeEngineProfile(std::string_view id) const {
    const JsonValue* factory = Catalog.FactoryEngineProfiles.Find(id);
    if (!factory) return State.EngineProfiles.At("v8");
    const bool* edited = State.EngineBuildDirtyByEngine.Find(id);
    if (!edited || !*edited) return factory->DeepClone();

    const EngineBuild& build = CurrentEngineBuild(id);
    const JsonValue custom = BuildCustomProfile(Catalog, build);
    const JsonValue profile = Js::Spread({factory->DeepClone(), custom});
    const std::string count = Js::NumStr(build.Cylinders), label = Js::ToStr((*factory)["label"]).Str();
    const std::string layout = Js::ToStr(Catalog.CustomLayoutLabels()[build.Layout.View()]).Str();
    for (const char* key : {"id", "label", "character"}) profile.Set(key, (*factory)[key]);
    for (const char* key : {"geometryKind", "physicalRotors", "eventsPerShaftRev"}) profile.Remove(key);
    profile.Set("footer", label + " · " + layout + " " + count + " 缸开放调校")
        .Set("firingTitle", "实时 " + count + " 缸点火图")
        .Set("openTuned", true)
        .Set("factoryGeometry", (*factory)["stockGeometry"].DeepClone())
        .Set("stockGeometry", custom["stockGeometry"]);
    if (KeepsRotary(Catalog, *factory, build)) ApplyRotaryIdentity(Catalog, profile, *factory, build);
    return profile;
}

JsonValue TuningModel::RefreshEngineBuild(const Text& id) {
    const JsonValue profile = State.EngineProfiles.Set(id, ComposeEngineProfile(id));
    const EngineBuild& build = CurrentEngineBuild(id);
    State.EngineTuning.Set(id, {build.IdleRpm, build.RedlineRpm});
    State.EngineGeometry.Set(id, {build.BoreMm, build.StrokeMm});
    if (id == State.EngineType) {
        UpdateEngineProfileUi();
        ResetPhysicsState();
        InvalidateRiskAcknowledgement();
        State.DynoCurve = {};
    }
    return profile;
}

}  // namespace Torvane::Tuning
