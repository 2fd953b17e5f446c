#include "tuning/catalogue/TuningAppBehavior.h"

#include <array>
#include <bit>
#include <numbers>

#include "physics/values/Js.h"
#include "physics/values/JsMath.h"
#include "tuning/catalogue/TuningAppData.h"
#include "tuning/catalogue/TuningAppEngines.h"
#include "tuning/catalogue/TuningAppLibrary.h"

namespace Torvane::Tuning {

namespace {

/// Switches are all that it holds.
using AllSwitches = std::array<bool, sizeof(TuningAppBehavior)>;

void AddBrakeForce(const JsonValue& tables) {
    const JsonValue brakeForce = Js::Obj();
    brakeForce.Set("key", "brakeForce")
        .Set("label", "刹车力度")
        .Set("unit", "%")
        .Set("min", TuningAppBehavior::BrakeForceMin)
        .Set("max", TuningAppBehavior::BrakeForceMax)
        .Set("step", 5)
        .Set("positive", true)
        .Set("bounded", true)
        .Set("default", TuningAppBehavior::BrakeForceStandard)
        .Set("help",
             "刹车踩到底的力度，100 是原厂。调高刹得更狠：到 125 "
             "左右轮胎就抓到极限了，再往上不会刹得更短，但刹车过热（热衰退）以后还有余量。调低刹得更柔和。");
    const JsonValue definitions = Js::Arr();
    for (const JsonValue& definition : tables["vehicleParameterDefinitions"].Items()) {
        definitions.Add(definition);
        if (Js::Is(definition, "key", "tractionCoeff")) definitions.Add(brakeForce);
    }
    tables.Set("vehicleParameterDefinitions", definitions);
}

void CorrectBoost(const JsonValue& profiles) {
    const JsonValue boost = Js::Obj();
    boost.Set("rpmStart", 0.05)
        .Set("rpmFull", 0.22)
        .Set("throttleStart", 0.12)
        .Set("throttleFull", 0.75)
        .Set("riseTau", 0.25)
        .Set("fallTau", 0.06);
    profiles["v8"].Set("maxBoostKpa", 135).Set("maxMapKpa", 240).Set("boost", boost);
    profiles["w16"]["boost"].Set("rpmFull", 0.22);
    profiles["w16"].Set("appQuadPrimaryShare", 0.92);
    profiles["nsx"]["boost"].Set("rpmStart", 0.06).Set("rpmFull", 0.2);
}

/// A walking-pace tractor: 30 km/h in top gear.
void CorrectTractor(const JsonValue& tables) {
    tables["engineProfiles"]["tractor1"].Set("defaultRedline", 2300);
    tables["engineTuning"]["tractor1"].Set("redline", 2300);
    const JsonValue vehicle = tables["transmissionProfiles"]["tractor1"];
    const double scale = 14.72 / Js::Num(vehicle, "finalDrive");
    const JsonValue ratios = Js::Arr();
    for (const JsonValue& ratio : vehicle["ratios"].Items()) ratios.Add(scale * Js::Num(ratio));
    vehicle.Set("ratios", ratios)
        .Set("tireCircumferenceM", 3.2)
        .Set("massKg", 1000)
        .Set("maxTorqueNm", 62)
        .Set("topSpeedKph", 30);
}

/// A rotary engine fires twice as often as a four-stroke of its size, so its stroke stands for twice the volume.
void CorrectRotaryStroke(const JsonValue& tables) {
    for (const auto& [id, profile] : tables["engineProfiles"].Properties()) {
        if (!Js::Is(profile, "geometryKind", "rotary")) continue;
        const JsonValue stock = profile["stockGeometry"];
        const double bore = Js::Num(stock, "boreMm");
        const double oldStroke = Js::Num(stock, "strokeMm");
        TuningAppBehavior::RememberWebStock(profile, "strokeMm");
        const double stroke = 2 * Js::Num(profile, "displacementL") * 1000000 /
                              (bore * bore * (Js::Num(profile, "cylinders") * std::numbers::pi * 0.25));
        stock.Set("strokeMm", stroke)
            .Set("strokeMin", stroke / oldStroke * Js::Num(stock, "strokeMin"))
            .Set("strokeMax", stroke / oldStroke * Js::Num(stock, "strokeMax"));
        if (const JsonValue geometry = tables["engineGeometry"][id]) geometry.Set("stroke", stroke);
    }
}

/// A bound that is not a number stays as it is.
void SetRange(const JsonValue& tables, std::string_view key, double min, double max) {
    for (const JsonValue& definition : tables["customParameterDefinitions"].Items()) {
        if (!Js::Is(definition, "key", key)) continue;
        if (Physics::JsMath::IsFinite(min)) definition.Set("min", min);
        if (Physics::JsMath::IsFinite(max)) definition.Set("max", max);
    }
}

}  // namespace

TuningAppBehavior TuningAppBehavior::App() {
    AllSwitches on;
    on.fill(true);
    return std::bit_cast<TuningAppBehavior>(on);
}

bool TuningAppBehavior::Any() const { return std::bit_cast<AllSwitches>(*this) != AllSwitches{}; }

void TuningAppBehavior::ApplyDataOverrides(const JsonValue& tables) const {
    constexpr double Kept = Physics::JsMath::NaN;
    const JsonValue profiles = tables["engineProfiles"];
    if (Brakes) AddBrakeForce(tables);
    if (QuickStart) {
        for (const JsonValue& profile : profiles.Values())
            if (const JsonValue hold = profile["startHoldMs"]; hold.IsNumber())
                profile.Set("startHoldMs", StartHoldMs(hold.Number()));
    }
    if (BoostFix) CorrectBoost(profiles);
    if (TractorFix) CorrectTractor(tables);
    if (RotaryEquivalentDisplacement) CorrectRotaryStroke(tables);
    if (SmallDataFix) TuningAppData::PatchBuiltinGeometry(tables);
    if (CatalogDataFix) TuningAppData::PatchBuiltinLimiters(tables);
    if (TorqueCurveFix) TuningAppData::PatchTorqueCurves(tables);
    if (PerformanceDataFix) TuningAppData::PatchPerformanceData(tables);
    if (DieselModel) TuningAppData::PatchDieselProfiles(tables);
    if (OpenCalibration) {
        SetRange(tables, "redlineRpm", 2000, 16000);
        SetRange(tables, "compressionRatio", Kept, 23);
        SetRange(tables, "volumetricEfficiency", 0.4, Kept);
    }
    if (LibraryAdditions) {
        SetRange(tables, "redlineRpm", 1500, 18000);
        SetRange(tables, "boreMm", Kept, 140);
        SetRange(tables, "strokeMm", 30, 175);
    }
}

void TuningAppBehavior::ApplyLibraryOverrides(const JsonValue& library) const {
    if (LibraryAdditions) TuningAppEngines::AddTo(library);
    if (LibraryCompletion) TuningAppLibrary::Complete(library);
    if (CatalogDataFix) TuningAppData::PatchLibrary(library);
}

void TuningAppBehavior::ApplyCatalogModelOverrides(const JsonValue& record, const JsonValue& model) const {
    const JsonValue profile = model["profile"];
    if (!Js::Is(profile, "geometryKind", "rotary")) profile.Remove("appWebStock");
    const bool added = LibraryAdditions && TuningAppEngines::IsAdded(record);
    if (added || CatalogDataFix) {
        TuningAppData::PatchCatalogModel(record, model);
        TuningAppData::PatchEngineFigures(record, model);
        TuningAppData::CompleteCatalogTransmission(model);
    }
    if (added || SmallDataFix) TuningAppData::PatchLibraryCompression(record, model);
    if (LibraryCompletion) TuningAppData::PatchInductionCount(record, model);
}

void TuningAppBehavior::RememberWebStock(const JsonValue& profile, const Text& key) {
    if (!profile["appWebStock"].IsObject()) profile.Set("appWebStock", Js::Obj());
    const JsonValue remembered = profile["appWebStock"];
    if (!remembered.Has(key)) remembered.Set(key, Js::Num(profile["stockGeometry"], key));
}

JsonValue TuningAppBehavior::MapWebStock(const JsonValue& factoryProfile, const JsonValue& saved, bool legacyGeometry) {
    const JsonValue remembered = factoryProfile["appWebStock"];
    if (!remembered.IsObject() || !saved.IsObject()) return saved;
    const JsonValue replaced = Js::Obj();
    for (const auto& [key, old] : remembered.Properties()) {
        if (legacyGeometry && key != "strokeMm") continue;
        const Text savedKey = legacyGeometry ? Text("stroke") : key;
        const JsonValue value = saved[savedKey];
        if (value.IsNumber() && old.IsNumber() && value.Number() == old.Number())
            replaced.Set(savedKey, Js::Num(factoryProfile["stockGeometry"], key));
    }
    return replaced.Count() == 0 ? saved : Js::Spread({saved, replaced});
}

}  // namespace Torvane::Tuning
