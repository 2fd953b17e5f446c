#pragma once

#include <array>

namespace Torvane::Physics {

/// How much more than a factory engine a reinforced one stands, 1 as built.
struct ReinforcementScaleSet {
    double PistonLimitScale = 1;
    double RpmLimitScale = 1;
    double PressureLimitScale = 1;
    double CoolingScale = 1;
    double FuelScale = 1;
    double InductionScale = 1;
    double RotatingScale = 1;

    std::array<double, 7> Values() const {
        return {PistonLimitScale, RpmLimitScale, PressureLimitScale, CoolingScale, FuelScale, InductionScale, RotatingScale};
    }
};

/// Strength of an engine's parts, 1 as built by the factory.
struct ReinforcementConfig {
    double Piston = 1;
    double ConnectingRod = 1;
    double Crankshaft = 1;
    double Block = 1;
    double Valvetrain = 1;
    double CoolingSystem = 1;
    double FuelSystem = 1;
    double InductionSystem = 1;
    bool InvinciblePackage = false;  ///< nothing wears or breaks

    ReinforcementScaleSet Scales() const;
};

}  // namespace Torvane::Physics
