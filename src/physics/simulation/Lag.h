#pragma once

#include <cmath>

namespace Torvane::Physics {

/// How much of the way to its target a value with this time constant covers in a step; both in seconds.
inline double Lag(double dt, double tau) { return 1 - std::exp(-dt / tau); }

}  // namespace Torvane::Physics
