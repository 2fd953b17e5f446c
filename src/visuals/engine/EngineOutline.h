#pragma once

#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <vector>

namespace Torvane::Visuals {

/// What has to be in an engine's picture.
struct EngineOutline {
    struct Cloud {
        std::vector<glm::vec3> Points;
        /// Circles that turning parts run around the crank's axis: radius and place along it.
        std::vector<glm::vec2> Circles;

        /// How far it goes into a direction; hardly anywhere when it is empty.
        float Reach(const glm::vec3& direction) const;
    };
    Cloud Solid;
    /// What was cut away, and shows only as a hint.
    Cloud Removed;
};

}  // namespace Torvane::Visuals
