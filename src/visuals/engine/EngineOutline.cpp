#include "visuals/engine/EngineOutline.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <limits>

namespace Torvane::Visuals {

float EngineOutline::Cloud::Reach(const glm::vec3& direction) const {
    float reach = std::numeric_limits<float>::lowest();
    for (const glm::vec3& point : Points) reach = std::max(reach, glm::dot(point, direction));
    const glm::vec2 turning(glm::length(glm::vec2(direction)), direction.z);
    for (const glm::vec2& circle : Circles) reach = std::max(reach, glm::dot(circle, turning));
    return reach;
}

}  // namespace Torvane::Visuals
