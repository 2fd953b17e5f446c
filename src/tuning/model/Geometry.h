#pragma once

#include "physics/values/JsonValue.h"

namespace Torvane::Tuning {

/// Swept volume in litres.
double CylinderDisplacementL(double boreMm, double strokeMm, double cylinders);

/// Mean piston speeds that an engine of this character bears, m/s.
struct PistonSpeedLimit {
    double High = 0;
    double Critical = 0;
};
PistonSpeedLimit PistonSpeedLimits(const Physics::JsonValue& profile);

}  // namespace Torvane::Tuning
