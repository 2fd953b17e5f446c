#pragma once

#include <optional>

namespace Torvane::Physics {

/// One speed and throttle of an engine.
struct OperatingPoint {
    double Rpm = 0;
    double Fraction = 0;  ///< of the way from idle to the redline
    double Throttle = 0;  ///< opening, 0..1
    double MapKpa = 0;    ///< absolute
};

/// What the engine gives there by itself, before faults and better fuel.
struct EngineTorque {
    double TorqueNm = 0;
    double AirKgS = 0;
    double EgtC = 0;
    std::optional<double> KnockDeg;  ///< of an openly tuned engine, where tuning is realistic
};

}  // namespace Torvane::Physics
