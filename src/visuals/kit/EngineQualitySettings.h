#pragma once

#include <cstdint>

namespace Torvane::Visuals {

enum class EngineVisualQuality : std::int32_t { Low, Medium, High };

/// What a quality tier means for a 3D view.
struct EngineQualitySettings {
    EngineVisualQuality Tier;
    /// Rendered pixels for each pixel of the viewport, along a side.
    float RenderScale;
    int Msaa;
    bool Shadows, PostProcessing, Hdr, SurfaceDetail;
    /// The most flames lit at once.
    int Flames;
    float MeshDetail;
    /// The side of the shadow map, in texels.
    int ShadowResolution;

    /// An unknown tier is as good as the highest.
    static EngineQualitySettings For(EngineVisualQuality tier);
    /// The side of a picture for so many pixels of the viewport.
    int Rendered(int viewportPixels) const;
};

}  // namespace Torvane::Visuals
