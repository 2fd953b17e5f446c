#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "visuals/engine/model/EngineLayout.h"

namespace Torvane::Visuals {

enum class EngineArchitecture : std::uint8_t { Inline, Vee, Boxer, W, Single, Rotary };
enum class SuperchargerKind : std::uint8_t { None, Screw, Centrifugal };

/// A cylinder, or rotor, as it is drawn.
struct VisualCylinder {
    int Index = 0;
    int Cyl = 0, Bank = 0, Row = 0;
    double Angle = 0;
    double FiringDegrees = 0;
    double Z = 0;
    /// The rank of its place on the crank, from the front.
    int Station = 0;
    /// +1 or -1: the side of the bank's x axis with the exhaust valves.
    int ExhaustSide = 1;
};

/// Everything that shapes the picture of an engine, from the tune's configuration. Lengths are model units of
/// 100 mm, angles radians.
struct EngineVisualSpec {
    EngineLayout Layout;
    EngineArchitecture Architecture = EngineArchitecture::Inline;
    Text EngineId, Character, Label;
    bool Diesel = false;
    bool Turbo = false;
    int TurboCount = 0;
    SuperchargerKind Supercharger = SuperchargerKind::None;
    double SuperchargerDriveRatio = 2.4;
    double Bore = 0, Stroke = 0, Radius = 0, Rod = 0;
    /// The distance from bank to bank along the crank.
    double BankOffset = 0;
    double StationSpacing = 0;
    // Distances from the crank's axis, along the cylinder
    double BoreBottom = 0, DeckHeight = 0;
    /// The distance from the piston's pin to its crown.
    double CompressionHeight = 0;
    int BankCount = 0;
    std::vector<double> BankAngles;
    std::vector<VisualCylinder> Cylinders;
    /// The mean place of the cylinders at each station.
    std::vector<double> StationZ;
    double MinZ = 0, MaxZ = 0;
    int ValvesPerCylinder = 4;
    int RotorCount = 0;
    double Eccentricity = 0;
    /// Changes exactly when the mesh has to.
    std::string ModelKey;

    int CylinderCount() const { return static_cast<int>(Cylinders.size()); }
    bool IsRotary() const { return Architecture == EngineArchitecture::Rotary; }

    /// Throws without a configuration.
    static EngineVisualSpec FromConfig(const Physics::JsonValue& config);
    static EngineVisualSpec FromParts(const Physics::JsonValue& profile, const Physics::JsonValue& geometry,
                                      const Physics::JsonValue& induction);
    /// The profile with the induction's own members in place of its own.
    static Physics::JsonValue MergedProfile(const Physics::JsonValue& profile, const Physics::JsonValue& induction);
    static std::string ComputeModelKey(const Physics::JsonValue& profile, const Physics::JsonValue& geometry,
                                       const Physics::JsonValue& induction);
};

// Measures of a rotary engine
inline double RotorRadius(const EngineVisualSpec& spec) { return spec.Bore * 0.96; }
inline double RotorDepth(const EngineVisualSpec& spec) { return spec.Stroke * 0.54; }
inline double RotorSpacing(const EngineVisualSpec& spec) { return RotorDepth(spec) * 1.13 + spec.Bore * 0.3; }

}  // namespace Torvane::Visuals
