#include "visuals/kit/EngineQualitySettings.h"

#include <algorithm>

#include "base/Rounding.h"

namespace Torvane::Visuals {

EngineQualitySettings EngineQualitySettings::For(EngineVisualQuality tier) {
    switch (tier) {
        case EngineVisualQuality::Low: return {tier, 0.75f, 1, false, false, false, false, 2, 0.55f, 512};
        case EngineVisualQuality::Medium: return {tier, 0.9f, 2, true, true, true, true, 4, 0.85f, 1024};
        default: return {tier, 1, 4, true, true, true, true, 8, 1, 2048};
    }
}

int EngineQualitySettings::Rendered(int viewportPixels) const {
    return std::max(16, static_cast<int>(RoundHalfEven(static_cast<double>(RenderScale * static_cast<float>(viewportPixels)))));
}

}  // namespace Torvane::Visuals
