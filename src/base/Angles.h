#pragma once

#include <numbers>

// In radians.
namespace Torvane {

inline constexpr float Pi = std::numbers::pi_v<float>, TwoPi = 2 * Pi;
/// A full turn in double precision.
inline constexpr double Tau = 2 * std::numbers::pi;
inline constexpr double Degree = Tau / 360;

}  // namespace Torvane
