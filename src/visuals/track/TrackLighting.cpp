#include "visuals/track/TrackLighting.h"

#include "platform/render/Graphics.h"
#include "visuals/track/TrackPalette.h"

namespace Torvane::Visuals::TrackLighting {

void Apply(float haze) {
    Platform::ShaderGlobals& globals = Platform::Graphics::Current()->Globals;
    globals.Set("_TrackSunDir", {SunDirection, 0});
    globals.Set("_TrackSun", {0.8f, 0.76f, 0.68f, 1});
    globals.Set("_TrackSky", {0.44f, 0.5f, 0.6f, 1});
    globals.Set("_TrackGround", {0.3f, 0.29f, 0.26f, 1});
    const auto [r, g, b, a] = TrackPalette::Horizon;
    globals.Set("_TrackFog", {glm::vec3(r, g, b) / 255.0f, haze * FogDensity});
}

}  // namespace Torvane::Visuals::TrackLighting
