#pragma once

#include <cstdint>
#include <glm/vec3.hpp>

namespace Torvane::Visuals {

/// The studio that the engine's surfaces reflect: a dark room with five soft lamps, blurred further with each level.
class EnvironmentCube {
public:
    EnvironmentCube();
    ~EnvironmentCube();
    EnvironmentCube(const EnvironmentCube&) = delete;
    EnvironmentCube& operator=(const EnvironmentCube&) = delete;

    /// The texture.
    std::uint32_t Get() const { return _texture; }

    /// The unit direction of a place on a face, both coordinates from -1 to 1.
    static glm::vec3 Direction(int face, float u, float v);
    /// Linear light along a direction; the blur is an angle.
    static glm::vec3 Radiance(const glm::vec3& direction, float blur);

private:
    std::uint32_t _texture = 0;
};

}  // namespace Torvane::Visuals
