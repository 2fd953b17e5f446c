#pragma once

#include <algorithm>
#include <cstdint>

#include "base/Rounding.h"

namespace Torvane::Visuals {

enum class EngineViewMode : std::int32_t { Cutaway, Solid, Transparent, Exploded };
enum class EngineViewAngle : std::int32_t { Iso, Front, Side, Top };
enum class EngineVisualQuality : std::int32_t { Low, Medium, High };

/// What a quality tier means for a 3D view.
struct EngineQualitySettings {
    EngineVisualQuality Tier;
    /// From viewport pixels to rendered ones.
    float RenderScale;
    int Msaa;
    bool Shadows, PostProcessing, Hdr, SurfaceDetail;
    /// The most flames lit at once.
    int Flames;
    float MeshDetail;
    /// In texels.
    int ShadowResolution;

    /// The side of a picture for so many pixels of the viewport.
    int Rendered(int viewportPixels) const {
        return std::max(16,
                        static_cast<int>(RoundHalfEven(static_cast<double>(RenderScale * static_cast<float>(viewportPixels)))));
    }

    /// An unknown tier is as good as the highest.
    static constexpr EngineQualitySettings For(EngineVisualQuality tier) {
        switch (tier) {
            case EngineVisualQuality::Low: return {tier, 0.75f, 1, false, false, false, false, 2, 0.55f, 512};
            case EngineVisualQuality::Medium: return {tier, 0.9f, 2, true, true, true, true, 4, 0.85f, 1024};
            default: return {tier, 1, 4, true, true, true, true, 8, 1, 2048};
        }
    }
};

}  // namespace Torvane::Visuals
