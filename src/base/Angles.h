#pragma once

#include <numbers>

// In radians.
namespace Torvane {

inline constexpr float Pi = std::numbers::pi_v<float>, TwoPi = 2 * Pi;
/// A full turn, exactly enough for what is reckoned in double.
inline constexpr double Tau = 2 * std::numbers::pi;
inline constexpr double Degree = Tau / 360;

}  // namespace Torvane
