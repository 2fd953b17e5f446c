/*
 * Computes positions, valve lift and combustion glow from crank angles, without any stored state.
 * Poses take radians, while phases are degrees in a 720-degree cycle.
 */
#include "visuals/engine/model/EngineKinematics.h"

#include <cmath>

#include "physics/values/JsMath.h"

namespace Torvane::Visuals::EngineKinematics {

double Clamp(double value, double min, double max) { return Physics::JsMath::Clamp(value, min, max); }
double Finite(double value, double fallback) { return std::isfinite(value) ? value : fallback; }
// fmod keeps the sign of its input, so the period is added and the remainder taken again: -90 with
// period 720 gives 630.
double Wrap(double value, double period) { return std::fmod(std::fmod(value, period) + period, period); }

SliderCrank SliderCrankPose(double angle, double radius, double rodLength) {
    const double x = radius * std::sin(angle), y = radius * std::cos(angle);
    // With radius 3, rod 5 and a quarter turn, x is 3 and the piston height 4. The Max avoids a
    // NaN when the rod is shorter than x.
    return {x, y, y + std::sqrt(Physics::JsMath::Max(0, rodLength * rodLength - x * x))};
}

double ValveLift(double phase, double open, double close) {
    // Wrapping handles a window across 0: opening at 700 and closing at 220 lasts 240, with full
    // lift at phase 100.
    const double duration = Wrap(close - open, 720), t = Wrap(phase - open, 720);
    return t > duration ? 0 : std::pow(std::sin(Tau / 2 * t / duration), 1.4);
}

Rotary RotaryPose(double shaftAngle, double eccentricity) {
    return {eccentricity * std::cos(shaftAngle), eccentricity * std::sin(shaftAngle), (shaftAngle + Tau / 2) / 3};
}

Spot RotaryHousingPoint(double angle, double radius, double eccentricity) {
    return {radius * std::cos(angle) - eccentricity * std::cos(3 * angle),
            radius * std::sin(angle) - eccentricity * std::sin(3 * angle)};
}

bool IsTurning(std::string_view engineState) {
    return engineState == "cranking" || engineState == "catching" || engineState == "on" || engineState == "stopping";
}

double ProjectCrankPhase(double displayCrankDegrees, double rpm, bool turning, bool paused, bool slowMotion, double elapsedMs,
                         double period) {
    constexpr double LongestProjectionMs = 50;
    rpm = Physics::JsMath::Max(0, Finite(rpm, 0));
    displayCrankDegrees = Finite(displayCrankDegrees, 0);
    if (paused || !turning) return displayCrankDegrees;
    // Slow motion shows a tenth of the speed, and never more than 72 rpm.
    const double factor = slowMotion ? Physics::JsMath::Min(0.1, 72 / Physics::JsMath::Max(72, rpm)) : 1;
    // The cap stops the crank running far ahead when updates are late.
    const double elapsed = Clamp(Finite(elapsedMs, 0), 0, LongestProjectionMs);
    return Wrap(displayCrankDegrees + rpm * 6 * factor * elapsed / 1000, period);
}

double CylinderPhase(double crankDegrees, double firingDegrees) { return Wrap(crankDegrees - firingDegrees, 720); }

double CombustionPulse(double phase, double energy) {
    // Expects a wrapped phase. The pulse decays to about 37% at 65 degrees.
    if (phase >= 150) return 0;
    return std::exp(-phase / 65) * Clamp(Finite(energy, 0.65), 0.15, 1.5);
}

}  // namespace Torvane::Visuals::EngineKinematics
