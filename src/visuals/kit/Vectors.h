#pragma once

#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

namespace Torvane::Visuals {

/// The zero vector where there is no direction.
template <class Vector>
Vector Normalised(const Vector& v) {
    const float length = glm::length(v);
    return length > 1e-5f ? v / length : Vector(0);
}

inline constexpr float Pi = 3.14159265358979f;
inline constexpr float TwoPi = 2 * Pi;

/// Of one corner of a regular polygon.
inline float StepAngle(int step, int steps) { return TwoPi * static_cast<float>(step) / static_cast<float>(steps); }

}  // namespace Torvane::Visuals
