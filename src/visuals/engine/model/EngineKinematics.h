#pragma once

#include <string_view>

#include "base/Angles.h"

/// From a crank or shaft angle to where an engine's moving parts are, shared by the 3D model and the charts.
/// Phases and crank positions are degrees, pose angles radians; lengths are in the caller's unit.
namespace Torvane::Visuals::EngineKinematics {

// Valve timing in degrees of the 720° cycle after the cylinder's firing point.
inline constexpr double IntakeOpen = 345, IntakeClose = 578, ExhaustOpen = 138, ExhaustClose = 385;

/// NaN stays NaN.
double Clamp(double value, double min, double max);
double Finite(double value, double fallback);
/// The value moved by whole periods to between 0 and the period.
double Wrap(double value, double period);

struct SliderCrank {
    double PinX, PinY, PistonY;
};
/// The crank at the origin, the cylinder along +y, angle 0 at top dead centre.
SliderCrank SliderCrankPose(double angle, double radius, double rodLength);
/// 0 when closed, 1 at the middle of the window.
double ValveLift(double phase, double open, double close);

struct Rotary {
    double X, Y, Angle;
};
/// The rotor's centre and turn for an angle of the eccentric shaft.
Rotary RotaryPose(double shaftAngle, double eccentricity);
struct Spot {
    double X, Y;
};
/// A point of the housing's inner outline.
Spot RotaryHousingPoint(double angle, double radius, double eccentricity);

/// Whether the engine turns in this state: "cranking", "catching", "on" and "stopping".
bool IsTurning(std::string_view engineState);
/// The published crank position, moved on by the time since then.
double ProjectCrankPhase(double displayCrankDegrees, double rpm, bool turning, bool paused, bool slowMotion, double elapsedMs,
                         double period);
/// 0 to 720, with 0 at the cylinder's firing point.
double CylinderPhase(double crankDegrees, double firingDegrees);
/// How bright a cylinder burns at a phase.
double CombustionPulse(double phase, double energy);

}  // namespace Torvane::Visuals::EngineKinematics
