#include "visuals/track/TrackVisualAssets.h"

#include <glm/vec2.hpp>

#include "platform/render/Graphics.h"

namespace Torvane::Visuals {

using Platform::Blend;
using Platform::Cull;
namespace RenderQueue = Platform::RenderQueue;

TrackVisualAssets TrackVisualAssets::Load() {
    Platform::Graphics* graphics = Platform::Graphics::Current();
    if (!graphics) return {};
    const auto surface = graphics->LoadShader("track_surface");
    const auto sky = graphics->LoadShader("track_surface", "SKY");
    const auto paint = graphics->LoadShader("track_surface", "NEARER");
    const auto translucent = graphics->LoadShader("track_surface", "TRANSLUCENT NEARER");
    if (!surface || !sky || !paint || !translucent) return {};

    // Builders turn faces either way.
    const auto material = [](Text name, const std::shared_ptr<Platform::Shader>& shader, int queue, Blend blend, bool writesDepth,
                             glm::vec2 nearer) {
        Platform::Material made{
            .Name = std::move(name),
            .Shader = shader,
            .Queue = queue,
            .Passes = {{.Cull = Cull::None, .Blend = blend, .DepthWrite = writesDepth}},
        };
        made.Set("_DepthOffset", glm::vec4(nearer, 0, 0));
        return made;
    };
    return {.SurfaceShader = surface,
            .Opaque = material("TrackOpaque", surface, RenderQueue::Opaque, Blend::None, true, {}),
            .Decal = material("TrackDecal", paint, RenderQueue::Opaque + 50, Blend::None, true, {0.002f, 1}),
            .Transparent = material("TrackTransparent", translucent, RenderQueue::Transparent, Blend::Alpha, false, {0.001f, 0}),
            .Sky = material("TrackSky", sky, RenderQueue::Sky, Blend::None, true, {}),
            .GhostDepth = material("TrackGhostDepth", translucent, RenderQueue::Transparent + 10, Blend::Keep, true, {}),
            .GhostColour = material("TrackGhostColour", translucent, RenderQueue::Transparent + 11, Blend::Alpha, true, {})};
}

}  // namespace Torvane::Visuals
