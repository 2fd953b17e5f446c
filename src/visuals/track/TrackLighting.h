#pragma once

#include <glm/vec3.hpp>

/// The light of a summer day over every track world.
namespace Torvane::Visuals::TrackLighting {

/// Towards the sun.
inline constexpr glm::vec3 SunDirection{-0.42118093f, 0.74208075f, 0.52146214f};
/// For each metre of air.
inline constexpr float FogDensity = 1.0f / 2600;

/// Tells the shaders. Haze 1 is what a driver sees.
void Apply(float haze);

}  // namespace Torvane::Visuals::TrackLighting
