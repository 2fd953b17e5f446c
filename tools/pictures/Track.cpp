#include <algorithm>
#include <cmath>

#include "Page.h"
#include "base/Angles.h"
#include "visuals/track/DragStripPlan.h"
#include "visuals/track/TrackView.h"

namespace Torvane {

namespace {

using namespace Visuals;

/// A vehicle on its way, without the race's display.
const Page track(
    "track",
    "The road in 3D: --layout ID|strip, --at M, --offset M to the left, --speed KPH, --vehicle car|bike|pickup|truck|tractor, "
    "--camera chase|overview, --look DEGREES around the vehicle, --lamps N of the start (4: green), --heat 0..1 of the brakes, "
    "--ghost M ahead, --slide 0..1, --quality low|medium|high",
    [](TestApp& app, const PageSwitches& switches) {
        auto& view = app.App.Add<TrackView>();
        app.Frames(1);
        view.SetQuality(static_cast<EngineVisualQuality>(2 - switches.Choice("quality", {"high", "medium", "low"})));
        view.SetViewportSize(app.Panel.PixelWidth(), app.Panel.PixelHeight());
        view.SetVehicle(static_cast<TrackVehicleKind>(switches.Choice("vehicle", {"car", "bike", "pickup", "truck", "tractor"})));
        view.CameraMode = static_cast<TrackCameraMode>(switches.Choice("camera", {"chase", "overview"}));
        view.LookYaw = static_cast<float>(switches.Number("look", 0) * Degree);

        const std::string id = switches.Value("layout", "mixed");
        const double at = switches.Number("at", 0);
        auto offset = static_cast<float>(switches.Number("offset", 0));
        const auto pose = [&](double s) {
            TrackCarPose made;
            made.SpeedMs = static_cast<float>(switches.Number("speed", 0) / 3.6);
            made.X = static_cast<float>(s);
            if (view.Layout()) {
                const auto [x, y, heading] = view.Layout()->At(s);
                made.X = x - offset * std::sin(heading);
                made.Y = y + offset * std::cos(heading);
                made.Heading = heading;
            } else {
                made.Y = offset;
            }
            return made;
        };
        if (id == "strip") {
            view.ShowStrip();
            view.CameraSide = 2.3f;
            view.CameraBack = 2.6f;
            view.CameraLift = 0.55f;
            const int lamps = static_cast<int>(switches.Number("lamps", 0));
            view.SetStartLights(std::min(lamps, 3), lamps > 3);
            offset = DragStripPlan::LaneOffset;
            view.SetOpponent(pose(at));
            offset = -offset;
        } else {
            view.Show(&Runtime::TrackLayout::ById(id));
        }
        TrackCarPose player = pose(at);
        player.Braking = switches.Has("heat");
        view.SetCar(player);
        view.SetBrakeGlow(static_cast<float>(switches.Number("heat", 0)));
        if (switches.Has("ghost")) view.SetGhost(pose(at + switches.Number("ghost", 0)));
        app.Frames(1);

        if (const auto slide = static_cast<float>(switches.Number("slide", 0)); slide > 0) {
            const double from = at - 40;
            const int frames = 90;
            for (int i = 0; i <= frames; ++i) {
                player = pose(from + 40.0 * i / frames);
                player.Slide = slide;
                player.Slip = 0.4f;
                player.Heading += player.Slip;
                player.SpeedMs = 26.7f;
                view.SetCar(player);
                app.Frames(1);
            }
        }
        auto& image = app.Panel.Root().Make<Platform::Image>();
        image.Set(Platform::StyleProperty::Width, Platform::Percent(100));
        image.Set(Platform::StyleProperty::Height, Platform::Percent(100));
        image.SetTexture(view.TargetTexture());
        app.Frames(1);
    });

}  // namespace

}  // namespace Torvane
