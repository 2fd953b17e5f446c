#include "tuning/model/CustomLayouts.h"

#include <algorithm>
#include <cmath>

#include "physics/values/Js.h"
#include "physics/values/JsMath.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "tuning/model/Geometry.h"
#include "tuning/model/Induction.h"
#include "tuning/model/TuningModel.h"

// Engines whose shape comes from a build: their profile, their firing order, and the build that a factory profile implies.
namespace Torvane::Tuning {

using namespace Physics;
using JsMath::Max, JsMath::Min;

namespace {

double WholeCylinders(const EngineBuild& build) { return Max(1, JsMath::Trunc(build.Cylinders)); }

JsonValue CustomSupercharger(double displacementL, double response) {
    return Js::Obj()
        .Set("type", "custom")
        .Set("displacementL", Max(0.1, 0.28 * displacementL))
        .Set("driveRatio", 2)
        .Set("maxRpm", 18000)
        .Set("meshOrder", 5)
        .Set("bypass", true)
        .Set("boostStart", 0.025)
        .Set("boostFull", 0.24)
        .Set("throttleStart", 0.08)
        .Set("throttleFull", 0.82)
        .Set("riseTau", 0.018 / response)
        .Set("fallTau", 0.055);
}

}  // namespace

int TuningModel::LayoutBankCount(std::string_view layout) {
    if (layout == "w") return 4;
    return layout == "v" || layout == "boxer" ? 2 : 1;
}

std::optional<Text> CustomLayoutRuleError(std::string_view layout, double cylinders) {
    if (layout == "boxer" && std::fmod(cylinders, 2) != 0) return "水平对置发动机两侧气缸成对排列，缸数必须是偶数";
    if (layout == "v" && cylinders < 2) return "V 型发动机有两列气缸，至少需要 2 缸";
    if (layout == "w" && cylinders < 3) return "W 型发动机至少有三列气缸，至少需要 3 缸";
    return {};
}

double TuningModel::FactoryFuelHeatingValue(const JsonValue& profile) {
    return Js::Is(profile, "character", "tractor1") ? 42.7 : 43;
}

EngineBuild TuningModel::SeedEngineBuild(const TuningCatalog& catalog, const JsonValue& profile) {
    const JsonValue geometry = profile["stockGeometry"];
    std::string_view layout;
    const std::optional<Text> profileLayout = Js::Str(profile["layout"]);
    if (profileLayout) layout = *profileLayout;
    if (layout == "w16") layout = "w";
    if (layout == "rotary") layout = "inline";
    const double usualBankAngle = layout == "v" || layout == "w" ? 90 : layout == "boxer" ? 180 : 0;
    const JsonValue physical = profile["physicalCylinders"];
    const double cylinders = physical.Truthy() ? physical.ToNumber() : Js::OrNum(profile["cylinders"], 1);
    const bool turbo = profile["turbo"].Truthy();
    const double octane = Js::Is(profile, "character", "v12") ? 100 : Js::Is(profile, "character", "tractor1") ? 90 : 95;
    return {
        .Name = Js::ToStr(profile["label"]),
        .Cylinders = Max(1, JsMath::Trunc(cylinders)),
        .Layout = catalog.IsCustomLayout(layout) ? Text(layout) : Text("inline"),
        .BankAngleDeg = Js::CoalesceNum(profile["bankAngleDeg"], usualBankAngle),
        .FiringStyle = "even",
        .BoreMm = Max(0.001, Js::OrNum(geometry["boreMm"], 86)),
        .StrokeMm = Max(0.001, Js::OrNum(geometry["strokeMm"], 86)),
        .RodRatio = Max(0.01, Js::OrNum(geometry["rodRatio"], 1.75)),
        .CompressionRatio = Max(1.01, Js::OrNum(geometry["compressionRatio"], 9)),
        .IdleRpm = Js::Num(profile, "defaultIdle"),
        .RedlineRpm = Js::Num(profile, "defaultRedline"),
        .VolumetricEfficiency = Max(0.01, Js::OrNum(profile["baseVe"], 0.45)),
        .Induction = StockInductionMode(profile),
        .BoostBar = Max(0, Js::OrNum(profile["maxBoostKpa"], 0) / 100),
        .TurboCount = Max(0, JsMath::Trunc(Js::OrNum(profile["turboCount"], turbo ? 1 : 0))),
        .TurboSize = 1,
        .TurboResponse = 1,
        .IntercoolerEfficiency = 0.75,
        .FuelOctane = octane,
        .FuelHeatingValueMjKg = FactoryFuelHeatingValue(profile),
        .Lambda = 0.88,
        .IgnitionBiasDeg = 0,
        .CoolingEfficiency = 0.75,
    };
}

JsonValue TuningModel::GenerateFiringMap(const TuningCatalog& catalog, const EngineBuild& build) {
    const double physical = WholeCylinders(build);
    const double visual = Min(physical, catalog.MaxVisualCylinders);
    const int banks = LayoutBankCount(build.Layout);
    const std::string_view letters = banks == 1 ? "I" : banks == 2 ? "LR" : "ABCD";
    const double pairOffset = Min(12, 360 / physical);

    std::vector<std::pair<double, JsonValue>> firings;
    for (double i = 0; i < visual; ++i) {
        const double cylinder = std::floor(physical * i / visual);
        const auto bank = static_cast<std::size_t>(std::fmod(cylinder, banks));
        const double deg =
            build.FiringStyle == "paired"
                ? std::fmod(std::floor(cylinder * 0.5) * 1440 / physical + std::fmod(cylinder, 2) * pairOffset, 720)
                : cylinder / physical * 720;
        firings.emplace_back(deg, Js::Obj()
                                      .Set("cyl", cylinder + 1)
                                      .Set("bank", letters.substr(bank, 1))
                                      .Set("bankIndex", bank)
                                      .Set("deg", deg)
                                      .Set("phase", deg / 720)
                                      .Set("physicalStart", cylinder + 1)
                                      .Set("physicalEnd", std::floor(physical * (i + 1) / visual))
                                      .Set("physicalCylinderCount", physical));
    }
    std::ranges::stable_sort(firings, {}, &std::pair<double, JsonValue>::first);
    const JsonValue map = Js::Arr();
    for (auto& [deg, firing] : firings) map.Add(std::move(firing));
    return map;
}

JsonValue TuningModel::BuildCustomProfile(const TuningCatalog& catalog, const EngineBuild& build) {
    const double cylinders = WholeCylinders(build);
    const int banks = LayoutBankCount(build.Layout);
    const double displacementL = CylinderDisplacementL(build.BoreMm, build.StrokeMm, cylinders);
    const Text layoutLabel = Js::Str(catalog.CustomLayoutLabels()[build.Layout.View()]).value_or("自定义");
    const bool unconventional = banks > 1 && std::fmod(cylinders, banks) != 0;
    const Text label = build.Name.Empty() ? Text("自定义发动机") : build.Name;
    const std::string count = Js::NumStr(cylinders);
    const bool turbo = build.Induction == "turbo";
    const double size = Max(0.01, build.TurboSize) / std::sqrt(Max(1, JsMath::Or(build.TurboCount, 1)));
    const double response = Max(0.01, build.TurboResponse);
    const double boostKpa = build.Induction == "na" ? 0 : Max(0, build.BoostBar * 100);
    const JsonValue firing = GenerateFiringMap(catalog, build);

    const JsonValue boost = Js::Obj()
                                .Set("rpmStart", Min(0.82, 0.15 * size + 0.08))
                                .Set("rpmFull", Min(0.98, 0.25 * size + 0.27))
                                .Set("throttleStart", 0.08)
                                .Set("throttleFull", 0.82)
                                .Set("riseTau", 0.18 * size / response)
                                .Set("fallTau", 0.08 * size / response);
    const JsonValue stockGeometry = Js::Obj()
                                        .Set("boreMm", build.BoreMm)
                                        .Set("strokeMm", build.StrokeMm)
                                        .Set("rodRatio", build.RodRatio)
                                        .Set("compressionRatio", build.CompressionRatio)
                                        .Set("boreMin", 50)
                                        .Set("boreMax", 130)
                                        .Set("strokeMin", 40)
                                        .Set("strokeMax", 140);
    return Js::Obj()
        .Set("id", "custom")
        .Set("openTuned", true)
        .Set("label", label)
        .Set("footer", label.Str() + " · " + layoutLabel.Str() + " " + count + " 缸开放调校")
        .Set("firingTitle", "实时 " + count + " 缸点火图")
        .Set("firingMeta", layoutLabel.Str() + " · " + count + " 缸" + (unconventional ? " · 非常规构型" : ""))
        .Set("firing", firing)
        .Set("cylinders", cylinders)
        .Set("physicalCylinders", cylinders)
        .Set("visualCylinders", firing.Count())
        .Set("displacementL", displacementL)
        .Set("turbo", turbo)
        .Set("supercharger", build.Induction == "supercharger" ? CustomSupercharger(displacementL, response) : JsonValue::False)
        .Set("turboCount", turbo ? Max(0, JsMath::Trunc(build.TurboCount)) : 0)
        .Set("maxBoostKpa", boostKpa)
        .Set("maxMapKpa", boostKpa + 101.3)
        .Set("boost", boost)
        .Set("bov", turbo ? BlowOffValve(Max(1, 28 * build.BoostBar)) : JsonValue::Null)
        .Set("baseVe", build.VolumetricEfficiency)
        .Set("idleMin", 1)
        .Set("idleMax", Max(1800, build.IdleRpm))
        .Set("defaultIdle", build.IdleRpm)
        .Set("redlineMin", 2)
        .Set("redlineMax", Max(12000, build.RedlineRpm))
        .Set("defaultRedline", build.RedlineRpm)
        .Set("flowReference", Max(0.05, 0.065 * displacementL))
        .Set("pulseReference", Max(1e-5, displacementL / cylinders * 8e-5))
        .Set("startHoldMs", catalog.AppBehavior.StartHoldMs(700))
        .Set("crankRpm", 210)
        .Set("startFlareRpm", Max(build.IdleRpm + 400, 1200))
        .Set("character", "custom")
        .Set("layout", build.Layout)
        .Set("customLayout", build.Layout)
        .Set("bankAngleDeg", build.BankAngleDeg)
        .Set("unconventional", unconventional)
        .Set("stockGeometry", stockGeometry);
}

double TuningModel::RotorCount(const EngineBuild& build) { return Max(1, std::round(0.5 * WholeCylinders(build))); }

JsonValue TuningModel::RotaryFiringMap(double rotors, double maxEvents) {
    const double count = Min(2 * rotors, maxEvents);
    const JsonValue map = Js::Arr();
    for (double i = 0; i < count; ++i) {
        const double rotor = JsMath::Trunc(std::fmod(i, rotors));
        const bool odd = std::fmod(rotor, 2) != 0;
        map.Add(Js::Obj()
                    .Set("cyl", i + 1)
                    .Set("rotor", rotor)
                    .Set("bank", odd ? "R" : "L")
                    .Set("bankIndex", odd ? 1 : 0)
                    .Set("deg", i * 720 / count)
                    .Set("phase", i / count));
    }
    return map;
}

Text RotorsText(double rotors) {
    static const Text Words[] = {"单转子", "双转子", "三转子", "四转子"};
    for (std::size_t i = 0; i < std::size(Words); ++i)
        if (rotors == static_cast<double>(i + 1)) return Words[i];
    return Js::NumStr(rotors) + " 转子";
}

}  // namespace Torvane::Tuning
