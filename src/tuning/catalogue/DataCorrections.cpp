// The corrections of both data files at loading.

#include <numbers>

#include "physics/values/Js.h"
#include "physics/values/JsMath.h"
#include "tuning/catalogue/TuningAppData.h"
#include "tuning/catalogue/TuningAppEngines.h"
#include "tuning/catalogue/TuningAppLibrary.h"
#include "tuning/model/TuningAppBehavior.h"
#include "tuning/model/TuningModel.h"

namespace Torvane::Tuning {

namespace {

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
    if (DieselModel) TuningModel::AppPatchDieselProfiles(tables);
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

namespace TuningAppData {

namespace {

struct TorqueCurve {
    Text Id;
    double PeakNm;
    std::vector<double> RpmNm;
};

}  // namespace

void PatchBuiltinGeometry(const JsonValue& tables) {
    const std::pair<Text, double> strokes[] = {{"f8", 83}, {"porsche", 77.5}};
    for (const auto& [id, stroke] : strokes) {
        const JsonValue profile = tables["engineProfiles"][id];
        TuningAppBehavior::RememberWebStock(profile, "strokeMm");
        profile["stockGeometry"].Set("strokeMm", stroke);
        tables["engineGeometry"][id].Set("stroke", stroke);
    }
}

void PatchBuiltinLimiters(const JsonValue& tables) {
    const std::pair<Text, double> limiters[] = {{"i6", 250},     {"ls3", 250},     {"w16", 420},  {"cbr1000", 299},
                                                {"yzfR1", 299},  {"ninjaH2", 299}, {"rb26", 180}, {"supra2jz", 180},
                                                {"rotary", 180}, {"f20c", 180}};
    for (const auto& [id, kph] : limiters) tables["transmissionProfiles"][id].Set("speedLimiterKph", kph).Set("topSpeedKph", kph);
}

void PatchTorqueCurves(const JsonValue& tables) {
    const std::pair<Text, double> redlines[] = {{"rotary", 8000}, {"k20a", 8000}, {"cummins67", 3000}, {"duramax66", 3200}};
    for (const auto& [id, rpm] : redlines) {
        tables["engineProfiles"][id].Set("defaultRedline", rpm);
        tables["engineTuning"][id].Set("redline", rpm);
    }
    tables["engineProfiles"]["cummins67"]["boost"].Set("rpmFull", 0.28);

    // clang-format off
    const TorqueCurve curves[] = {
        {"i6", 650, {800, 560, 2750, 650, 5500, 650, 6250, 573, 7000, 505, 7200, 488}},
        {"rb26", 392, {800, 275, 3680, 376, 4400, 392, 6000, 327, 6800, 289, 7500, 251, 8000, 227}},
        {"supra2jz", 431, {750, 320, 2928, 414, 3600, 431, 4380, 414, 5600, 351, 6200, 306, 6800, 259}},
        {"rotary", 314, {950, 195, 3000, 251, 4000, 283, 5000, 314, 6500, 302, 7000, 279, 7500, 251, 8000, 224}},
        {"cummins67", 895, {700, 540, 1100, 760, 1400, 895, 2800, 890, 3000, 780}},
        {"duramax66", 1234, {650, 700, 1100, 1000, 1600, 1234, 2400, 1234, 2800, 1131, 3200, 900}},
        {"v12", 718, {900, 520, 3500, 575, 5000, 650, 7000, 718, 8500, 661, 8900, 615}},
        {"k20a", 196, {750, 140, 3000, 165, 4500, 178, 5600, 185, 5900, 196, 7400, 190, 8000, 170}},
        {"sti", 393, {750, 260, 3285, 370, 4000, 393, 5000, 385, 6000, 362, 6700, 304}},
        {"ninjaH2", 141.7, {1050, 60, 4000, 85, 7000, 110, 9000, 128, 11000, 141.7, 11500, 141, 12500, 128, 14000, 102}},
    };
    // clang-format on
    for (const TorqueCurve& curve : curves) Curve(tables, curve.Id, curve.PeakNm, curve.RpmNm);
}

void PatchPerformanceData(const JsonValue& tables) {
    const JsonValue vehicles = tables["transmissionProfiles"];
    vehicles["brz"].Set("speedLimiterKph", 226);
    vehicles["nsx"].Set("dragArea", 0.72);
    vehicles["v12"].Set("dragArea", 0.72);
}

void Curve(const JsonValue& tables, const Text& id, double peakNm, std::span<const double> rpmNm) {
    const JsonValue tuning = tables["engineTuning"][id];
    const double idle = Js::Num(tuning, "idle");
    const double redline = Js::Num(tuning, "redline");
    tables["transmissionProfiles"][id].Set("maxTorqueNm", peakNm);
    const JsonValue curve = Js::Arr();
    for (std::size_t i = 0; i + 1 < rpmNm.size(); i += 2)
        curve.Add(Js::NumArray({Physics::JsMath::Clamp((rpmNm[i] - idle) / (redline - idle), 0, 1), rpmNm[i + 1] / peakNm}));
    tables["engineProfiles"][id].Set("catalogTorqueCurve", curve);
}

void PatchLibrary(const JsonValue& library) {
    for (const JsonValue& record : library["records"].Items()) {
        const Text id = Js::ToStr(record["id"]);
        if (id == "toyota-gr-yaris-jp-2020") {
            record["power"].Set("rpm", 6500);
            record["torque"].Set("rpm", Js::NumArray({3000, 4600}));
        } else if (id == "kawasaki-h2r-2026") {
            record.Set("redline_rpm", 14000);
        }
    }
}

}  // namespace TuningAppData

}  // namespace Torvane::Tuning
