#pragma once

#include <array>
#include <cstdint>
#include <glm/vec4.hpp>
#include <memory>
#include <span>
#include <vector>

#include "base/Text.h"

namespace Torvane::Platform {

class Shader;

enum class Cull : std::uint8_t { None, Front, Back };
enum class Blend : std::uint8_t {
    None,
    /// Drawn over what is there, by alpha.
    Alpha,
    /// Added to what is there.
    Add,
    /// Leaves the colours alone, for what only writes depth.
    Keep,
};

/// How one go over a mesh is drawn. Blended passes never change the picture's alpha.
struct RenderPass {
    Platform::Cull Cull = Cull::Back;
    Platform::Blend Blend = Blend::None;
    bool DepthTest = true;
    bool DepthWrite = true;
    /// Pushes surfaces away from the eye by their slope, or towards it when negative.
    float OffsetFactor = 0;
};

/// Queues are drawn in rising order. After those below World the depth is cleared, so that a sky hides nothing.
namespace RenderQueue {
inline constexpr int Sky = 500;
inline constexpr int World = 1000;
inline constexpr int Opaque = 2000;
inline constexpr int Backdrop = 2400;
inline constexpr int Transparent = 3000;
}  // namespace RenderQueue

/// A shader with its settings. A copy is independent of its template.
struct Material {
    Text Name;
    std::shared_ptr<Platform::Shader> Shader;
    /// Draws the same geometry without colours, for the shadow map; null for what casts no shadow.
    std::shared_ptr<Platform::Shader> ShadowShader;
    int Queue = RenderQueue::Opaque;
    std::vector<RenderPass> Passes = std::vector<RenderPass>(1);

    struct Value {
        Text Name;
        glm::vec4 Number;
    };
    std::vector<Value> Values;
    void Set(std::string_view name, const glm::vec4& value);
    void Set(std::string_view name, float value) { Set(name, glm::vec4(value, 0, 0, 0)); }
};

/// Arrays that belong to one draw, one element for each instance.
struct DrawArrays {
    struct Array {
        Text Name;
        std::vector<glm::vec4> Values;
    };
    std::vector<Array> Arrays;
};

}  // namespace Torvane::Platform
