#pragma once

#include <cstdint>
#include <glm/vec3.hpp>

namespace Torvane::Visuals {

/// The studio that the engine's surfaces reflect: a dark room with five soft lamps, blurred further with each level.
namespace EnvironmentCube {

/// The device's cube texture, made at the first call and kept as long as the context.
std::uint32_t Get();

/// The unit direction of a place on a face, both coordinates from -1 to 1.
glm::vec3 Direction(int face, float u, float v);
/// Linear light along a direction; the blur is an angle.
glm::vec3 Radiance(const glm::vec3& direction, float blur);

}  // namespace EnvironmentCube

}  // namespace Torvane::Visuals
