#include "visuals/track/TrackLighting.h"

#include "platform/render/Graphics.h"
#include "visuals/track/TrackPalette.h"

namespace Torvane::Visuals::TrackLighting {

void Apply(float haze) {
    Platform::ShaderGlobals& globals = Platform::Graphics::Current()->Globals;
    globals.Set("_TrackSunDir", {SunDirection, 0});
    globals.Set("_TrackSun", Sun);
    globals.Set("_TrackSky", SkyAmbient);
    globals.Set("_TrackGround", GroundAmbient);
    const auto [r, g, b, a] = TrackPalette::Horizon;
    globals.Set("_TrackFog", {glm::vec3(r, g, b) / 255.0f, haze * FogDensity});
}

}  // namespace Torvane::Visuals::TrackLighting
