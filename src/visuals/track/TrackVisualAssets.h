#pragma once

#include <memory>

#include "platform/render/Material.h"

namespace Torvane::Visuals {

/// How the parts of a track world are drawn.
struct TrackVisualAssets {
    /// The shader of solid surfaces; null where its file is missing.
    std::shared_ptr<Platform::Shader> SurfaceShader;
    Platform::Material Opaque;
    /// Paint on other surfaces, as if a little nearer to the eye.
    Platform::Material Decal;
    /// Blended by the vertices' alpha.
    Platform::Material Transparent;
    Platform::Material Sky;
    /// A see-through vehicle shows only what lies nearest: first its depth is drawn, then its colours.
    Platform::Material GhostDepth, GhostColour;

    static TrackVisualAssets Load();
    bool IsComplete() const { return SurfaceShader != nullptr; }
};

}  // namespace Torvane::Visuals
