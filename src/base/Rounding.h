#pragma once

#include <cmath>

namespace Torvane {

/// Rounds to an integer, ties to the even one.
inline double RoundHalfEven(double value) {
    const double below = std::floor(value);
    const double rest = value - below;
    if (!(rest == 0.5)) return std::copysign(rest > 0.5 ? below + 1 : below, value);
    return std::copysign(std::fmod(below, 2) == 0 ? below : below + 1, value);
}

/// Rounds to so many decimals (0 to 15), ties to the even digit.
inline double RoundHalfEven(double value, int decimals) {
    static constexpr double Powers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
    if (!(std::fabs(value) < 1e16)) return value;
    return RoundHalfEven(value * Powers[decimals]) / Powers[decimals];
}

}  // namespace Torvane
