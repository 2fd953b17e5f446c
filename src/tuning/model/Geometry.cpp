#include "tuning/model/Geometry.h"

#include <cmath>
#include <numbers>

#include "physics/values/Js.h"
#include "physics/values/JsMath.h"
#include "tuning/model/TuningModel.h"

// The geometry block of the simulation's configuration: what bore and stroke do to an engine's output and sound.
namespace Torvane::Tuning {

using namespace Physics;
using JsMath::Clamp, JsMath::Max, JsMath::Min;

namespace {

double AtLeastTenth(double value) { return Max(0.1, value); }
double PistonSpeed(double strokeMm, double rpm) { return strokeMm / 1000 * 2 * rpm / 60; }
double RotorTipSpeed(double boreMm, double rpm) { return boreMm / 1000 * 2 * std::numbers::pi * rpm / 60; }

/// What a changed compression ratio does to the efficiency of the cycle.
double ThermalScale(double compression, double stockCompression, double min, double max) {
    return Clamp((1 - std::pow(compression, -0.31)) / (1 - std::pow(stockCompression, -0.31)), min, max);
}

JsonValue OpenPistonGeometry(const JsonValue& profile, const EngineBuild& build, double rpm) {
    const double volume = CylinderDisplacementL(build.BoreMm, build.StrokeMm, build.Cylinders);
    const double ratio = volume / Max(1e-6, Js::Num(profile, "displacementL"));
    const double bore = build.BoreMm / 86, stroke = build.StrokeMm / 86;
    return Js::Obj()
        .Set("stock", profile["stockGeometry"].DeepClone())
        .Set("boreMm", build.BoreMm)
        .Set("strokeMm", build.StrokeMm)
        .Set("stockPhysicalL", profile["displacementL"])
        .Set("physicalDisplacementL", volume)
        .Set("perCylinderCc", volume * 1000 / build.Cylinders)
        .Set("volumeRatio", ratio)
        .Set("boreRatio", bore)
        .Set("strokeRatio", stroke)
        .Set("compressionRatio", build.CompressionRatio)
        .Set("thermalScale", 1)
        .Set("synthesisDisplacementL", volume)
        .Set("rodLengthMm", build.RodRatio * build.StrokeMm)
        .Set("pulseEnergy", AtLeastTenth(ratio))
        .Set("chamberModeScale", AtLeastTenth(1 / (0.32 * stroke + 0.68 * bore)))
        .Set("pulseTailScale", AtLeastTenth(1 + 0.17 * (stroke - 1) - 0.1 * (bore - 1)))
        .Set("lowBody", AtLeastTenth(std::pow(ratio, 0.2) * std::pow(stroke, 0.18)))
        .Set("highHarm", AtLeastTenth(std::pow(bore / stroke, 0.16)))
        .Set("torqueScale", 1)
        .Set("pumpScale", AtLeastTenth(ratio))
        .Set("inertiaScale", AtLeastTenth(std::pow(ratio, 0.3) * std::pow(stroke, 0.25)))
        .Set("exhaustGain", AtLeastTenth(std::pow(ratio, 0.33)))
        .Set("meanPistonSpeedMs", PistonSpeed(build.StrokeMm, rpm))
        .Set("redlineFactor", 1)
        .Set("geometryKind", "piston");
}

JsonValue OpenRotaryGeometry(const JsonValue& profile, const EngineBuild& build, double rpm) {
    const JsonValue factory = profile["factoryGeometry"];
    const double rotors = TuningModel::RotorCount(build);
    const double volume = 0.5 * CylinderDisplacementL(build.BoreMm, build.StrokeMm, build.Cylinders);
    const double ratio = volume / Max(1e-6, Js::Num(profile, "displacementL"));
    const double bore = build.BoreMm / Js::Num(factory, "boreMm"), stroke = build.StrokeMm / Js::Num(factory, "strokeMm");
    return Js::Obj()
        .Set("stock", profile["stockGeometry"].DeepClone())
        .Set("boreMm", build.BoreMm)
        .Set("strokeMm", build.StrokeMm)
        .Set("stockPhysicalL", profile["displacementL"])
        .Set("physicalDisplacementL", volume)
        .Set("perCylinderCc", volume * 1000 / rotors)
        .Set("perRotorCc", volume * 1000 / rotors)
        .Set("physicalRotors", rotors)
        .Set("volumeRatio", ratio)
        .Set("boreRatio", bore)
        .Set("strokeRatio", stroke)
        .Set("compressionRatio", build.CompressionRatio)
        .Set("thermalScale", 1)
        .Set("synthesisDisplacementL", volume)
        .Set("rodLengthMm", 0)
        .Set("pulseEnergy", AtLeastTenth(ratio))
        .Set("chamberModeScale", AtLeastTenth(1 / (0.64 * bore + 0.36 * stroke)))
        .Set("pulseTailScale", AtLeastTenth(1 + 0.1 * (stroke - 1) - 0.14 * (bore - 1)))
        .Set("lowBody", AtLeastTenth(0.76 * std::pow(ratio, 0.16) * std::pow(stroke, 0.1)))
        .Set("highHarm", AtLeastTenth(1.03 * std::pow(bore / stroke, 0.18)))
        .Set("torqueScale", 1)
        .Set("pumpScale", AtLeastTenth(ratio))
        .Set("inertiaScale", AtLeastTenth(std::pow(ratio, 0.2) * std::pow(stroke, 0.12)))
        .Set("exhaustGain", AtLeastTenth(0.88 * std::pow(ratio, 0.3)))
        .Set("meanPistonSpeedMs", 0)
        .Set("rotorTipSpeedMs", RotorTipSpeed(build.BoreMm, rpm))
        .Set("eccentricityMm", bore * Js::OrNum(factory["eccentricityMm"], 15))
        .Set("redlineFactor", 1)
        .Set("geometryKind", "rotary");
}

JsonValue RotaryGeometry(const JsonValue& profile, double boreMm, double strokeMm, double rpm) {
    const JsonValue stock = profile["stockGeometry"];
    const double bore = boreMm / Js::Num(stock, "boreMm"), stroke = strokeMm / Js::Num(stock, "strokeMm");
    const double displacement = Js::Num(profile, "displacementL");
    const double stockCompression = Js::Num(stock, "compressionRatio");
    const double rotors = Js::OrNum(profile["physicalRotors"], 2);
    const double volume = bore * bore * stroke;
    const double compression = Clamp((0.955 + 0.045 * stroke) * stockCompression, 8.15, 10.35);
    const double thermal = ThermalScale(compression, stockCompression, 0.89, 1.1);
    return Js::Obj()
        .Set("stock", stock.DeepClone())
        .Set("boreMm", boreMm)
        .Set("strokeMm", strokeMm)
        .Set("stockPhysicalL", profile["displacementL"])
        .Set("physicalDisplacementL", displacement * volume)
        .Set("perCylinderCc", displacement * volume * 1000 / rotors)
        .Set("perRotorCc", displacement * volume * 1000 / rotors)
        .Set("physicalRotors", rotors)
        .Set("volumeRatio", volume)
        .Set("boreRatio", bore)
        .Set("strokeRatio", stroke)
        .Set("compressionRatio", compression)
        .Set("thermalScale", thermal)
        .Set("synthesisDisplacementL", displacement * volume)
        .Set("rodLengthMm", 0)
        .Set("pulseEnergy", Clamp(thermal * std::pow(volume, 0.44), 0.64, 1.28))
        .Set("chamberModeScale", Clamp(1 / (0.64 * bore + 0.36 * stroke), 0.85, 1.18))
        .Set("pulseTailScale", Clamp(1 + 0.1 * (stroke - 1) - 0.14 * (bore - 1), 0.82, 1.15))
        .Set("lowBody", Clamp(0.76 * std::pow(volume, 0.16) * std::pow(stroke, 0.1), 0.58, 1.04))
        .Set("highHarm", Clamp(1.03 * std::pow(bore / stroke, 0.18), 0.86, 1.3))
        .Set("torqueScale", Clamp(volume * (0.82 + 0.18 * stroke) * thermal, 0.58, 1.52))
        .Set("pumpScale", Clamp(volume * (0.8 + 0.2 * stroke), 0.54, 1.48))
        .Set("inertiaScale", Clamp(std::pow(volume, 0.2) * std::pow(stroke, 0.12), 0.74, 1.18))
        .Set("exhaustGain", Clamp(0.88 * std::pow(volume, 0.3), 0.62, 1.18))
        .Set("meanPistonSpeedMs", 0)
        .Set("rotorTipSpeedMs", RotorTipSpeed(boreMm, rpm))
        .Set("eccentricityMm", Js::OrNum(stock["eccentricityMm"], 15))
        .Set("redlineFactor", Clamp(1 / (0.76 + 0.24 * stroke), 0.86, 1.1))
        .Set("geometryKind", "rotary");
}

JsonValue PistonGeometry(const JsonValue& profile, double boreMm, double strokeMm, double rpm) {
    const JsonValue stock = profile["stockGeometry"];
    const double stockBore = Js::Num(stock, "boreMm"), stockStroke = Js::Num(stock, "strokeMm");
    const double bore = boreMm / stockBore, stroke = strokeMm / stockStroke;
    const double cylinders = Js::Num(profile, "cylinders");
    const double stockVolume = CylinderDisplacementL(stockBore, stockStroke, cylinders);
    const double newVolume = CylinderDisplacementL(boreMm, strokeMm, cylinders);
    const double volume = newVolume / stockVolume;
    // The combustion chamber stays as it is, so that compression follows the swept volume.
    const double stockCompression = Js::Num(stock, "compressionRatio");
    const double clearance = stockVolume / cylinders / (stockCompression - 1);
    const double compression = newVolume / cylinders / clearance + 1;
    const double thermal = ThermalScale(compression, stockCompression, 0.86, 1.13);
    return Js::Obj()
        .Set("stock", stock.DeepClone())
        .Set("boreMm", boreMm)
        .Set("strokeMm", strokeMm)
        .Set("stockPhysicalL", stockVolume)
        .Set("physicalDisplacementL", newVolume)
        .Set("perCylinderCc", newVolume * 1000 / cylinders)
        .Set("volumeRatio", volume)
        .Set("boreRatio", bore)
        .Set("strokeRatio", stroke)
        .Set("compressionRatio", compression)
        .Set("thermalScale", thermal)
        .Set("synthesisDisplacementL", Js::Num(profile, "displacementL") * volume)
        .Set("rodLengthMm", strokeMm * Js::Num(stock, "rodRatio"))
        .Set("pulseEnergy", Clamp(thermal * std::pow(volume, 0.48), 0.7, 1.42))
        .Set("chamberModeScale", Clamp(1 / (0.68 * bore + 0.32 * stroke), 0.84, 1.18))
        .Set("pulseTailScale", Clamp(1 + 0.17 * (stroke - 1) - 0.1 * (bore - 1), 0.84, 1.18))
        .Set("lowBody", Clamp(std::pow(volume, 0.2) * std::pow(stroke, 0.18), 0.74, 1.34))
        .Set("highHarm", Clamp(std::pow(bore / stroke, 0.16), 0.82, 1.2))
        .Set("torqueScale", Clamp((0.86 + 0.14 * stroke) * volume * thermal, 0.62, 1.72))
        .Set("pumpScale", Clamp((0.87 + 0.13 * stroke) * volume, 0.58, 1.72))
        .Set("inertiaScale", Clamp(std::pow(volume, 0.3) * std::pow(stroke, 0.25), 0.78, 1.42))
        .Set("exhaustGain", Clamp(std::pow(volume, 0.33) * std::pow(stroke, 0.06), 0.75, 1.35))
        .Set("meanPistonSpeedMs", PistonSpeed(strokeMm, rpm))
        .Set("redlineFactor", Min(1, 1 / stroke));
}

}  // namespace

double CylinderDisplacementL(double boreMm, double strokeMm, double cylinders) {
    return strokeMm / 1000 * (std::numbers::pi / 4) * (boreMm / 1000 * (boreMm / 1000)) * cylinders * 1000;
}

PistonSpeedLimit PistonSpeedLimits(const JsonValue& profile) {
    if (Js::Is(profile, "geometryKind", "rotary")) return {JsMath::Infinity, JsMath::Infinity};
    const Text character = Js::Str(profile["character"]).value_or("");
    if (character == "vr38") return {25, 28.5};
    if (character == "tractor1") return {13, 15};
    if (character == "boxer4") return {25.2, 28.5};
    if (character == "inline6") return {25.5, 29};
    if (character == "hellcat") return {23.5, 26.5};
    if (character == "v10") return {27, 31};
    if (character == "v12") return {28, 32};
    if (character == "w16") return {24, 27};
    return {25, 29};
}

JsonValue TuningModel::GeometryFor(const JsonValue& profile, const EngineBuild* build, const GeometrySetting* saved, double rpm) {
    const bool rotary = Js::Is(profile, "geometryKind", "rotary");
    if (build && profile["openTuned"].Truthy())
        return rotary ? OpenRotaryGeometry(profile, *build, rpm) : OpenPistonGeometry(profile, *build, rpm);

    const JsonValue stock = profile["stockGeometry"];
    const auto within = [&](double value, const char* standard, const char* min, const char* max) {
        return Clamp(JsMath::IsFinite(value) ? value : Js::Num(stock, standard), Js::Num(stock, min), Js::Num(stock, max));
    };
    const double boreMm = within(saved ? saved->Bore : JsMath::NaN, "boreMm", "boreMin", "boreMax");
    const double strokeMm = within(saved ? saved->Stroke : JsMath::NaN, "strokeMm", "strokeMin", "strokeMax");
    return rotary ? RotaryGeometry(profile, boreMm, strokeMm, rpm) : PistonGeometry(profile, boreMm, strokeMm, rpm);
}

}  // namespace Torvane::Tuning
