#include "visuals/track/TrackView.h"

#include <gtest/gtest.h>

#include "base/AllocatedBytes.h"
#include "harness/TestApp.h"
#include "visuals/track/DragStripPlan.h"

using namespace Torvane;
using namespace Torvane::Visuals;
using Runtime::TrackLayout;

namespace {

struct Scene {
    Scene() : App({.Width = 320, .Height = 200}), View(App.App.Add<TrackView>()) {
        App.Frames();
        View.SetViewportSize(320, 200);
        Image.Set(Platform::StyleProperty::Width, Platform::Percent(100));
        Image.Set(Platform::StyleProperty::Height, Platform::Percent(100));
    }
    /// The view's picture, its upper row first.
    std::vector<std::uint8_t> Picture() {
        if (Image.Texture() != View.TargetTexture()) Image.SetTexture(View.TargetTexture());
        App.Frames(2);
        return App.App.Picture();
    }
    TestApp App;
    TrackView& View;
    Platform::Image& Image = App.Panel.Root().Make<Platform::Image>();
};

}  // namespace

TEST(TrackView, KeepsItsWorldWhileHidden) {
    Scene scene;
    std::vector<bool> textures;
    scene.View.TargetTextureChanged.Add([&](std::uint32_t texture) { textures.push_back(texture != 0); });
    scene.View.Show(nullptr);
    EXPECT_FALSE(scene.View.Shown());
    const TrackLayout& layout = TrackLayout::ById("drift");
    scene.View.Show(&layout);
    const TrackWorld* world = scene.View.World();
    scene.View.Hide();
    EXPECT_EQ(scene.View.TargetTexture(), 0u);
    scene.View.Show(&layout);
    EXPECT_EQ(scene.View.World(), world);
    EXPECT_EQ(textures, (std::vector{false, true}));
    scene.View.ShowStrip();
    EXPECT_TRUE(scene.View.IsStrip());

    scene.View.SetQuality(EngineVisualQuality::Low);
    scene.View.SetViewportSize(100, 50);
    EXPECT_EQ(scene.View.Target()->Width, 75);
    EXPECT_EQ(scene.View.Target()->Height, 38);
    textures.clear();
    scene.View.SetViewportSize(100, 50);
    EXPECT_TRUE(textures.empty());
}

TEST(TrackView, LightsTheStartLamps) {
    Scene scene;
    scene.View.ShowStrip();
    scene.View.SetCar({.X = -3, .Y = -DragStripPlan::LaneOffset});
    scene.View.CameraSide = DragStripPlan::LaneOffset;
    struct Lamps {
        int Amber = 0, Green = 0;
    };
    const auto lit = [&](int ambers, bool green) {
        scene.View.SetStartLights(ambers, green);
        const std::vector<std::uint8_t> picture = scene.Picture();
        Lamps seen;
        for (std::size_t i = 0; i < picture.size(); i += 4) {
            const int r = picture[i], g = picture[i + 1], b = picture[i + 2];
            seen.Amber += r > 230 && g > 170 && g < 210 && b < 80;
            seen.Green += r < 90 && g > 220 && b < 140;
        }
        return seen;
    };
    const Lamps dark = lit(0, false), two = lit(2, false), all = lit(3, true);
    EXPECT_EQ(dark.Amber + dark.Green + two.Green, 0);
    EXPECT_GT(two.Amber, 20);
    EXPECT_NEAR(all.Amber, 1.5 * two.Amber, 0.2 * two.Amber);
    EXPECT_GT(all.Green, 10);
}

TEST(TrackView, ShowsTheLeftOnTheLeftInEvenLight) {
    Scene scene;
    scene.View.ShowStrip();
    scene.View.SetCar({.X = 130, .Y = -DragStripPlan::LaneOffset});
    scene.View.SetOpponent({.X = 130, .Y = DragStripPlan::LaneOffset});
    scene.View.CameraSide = DragStripPlan::LaneOffset;
    scene.View.CameraBack = 6;
    const std::vector<std::uint8_t> picture = scene.Picture();
    const auto at = [&](int x, int y, int channel) { return picture[static_cast<std::size_t>((y * 320 + x) * 4 + channel)]; };

    double orange = 0, blue = 0;
    int oranges = 0, blues = 0;
    for (int y = 110; y < 200; ++y)
        for (int x = 0; x < 320; ++x) {
            const int warm = at(x, y, 0) - at(x, y, 2);
            if (warm > 100) orange += x, ++oranges;
            if (warm < -80) blue += x, ++blues;
        }
    ASSERT_GT(oranges, 100);
    ASSERT_GT(blues, 100);
    EXPECT_GT(orange / oranges, blue / blues + 40);
    // The two halves of the road wind opposite ways.
    for (int channel = 0; channel < 3; ++channel) EXPECT_NEAR(at(140, 190, channel), at(180, 190, channel), 12);
    EXPECT_GT(at(140, 190, 1), 40);
}

TEST(TrackView, DrivingAllocatesNothing) {
    Scene scene;
    const TrackLayout& layout = TrackLayout::ById("endless");
    scene.View.SetQuality(EngineVisualQuality::Low);
    scene.View.Show(&layout);
    float x = 1980;
    const auto drive = [&](int frames) {
        for (int i = 0; i < frames; ++i) {
            x = x > 1999 ? x - 1999 : x + 1;
            scene.View.SetCar({.X = x, .SpeedMs = 60, .Slide = 1});
            scene.View.SetGhost({.X = x + 20, .SpeedMs = 60});
            scene.View.SetBrakeGlow(x / 2000);
            scene.App.Frames();
        }
    };
    drive(15);
    const std::int64_t before = AllocatedBytes();
    drive(15);
    EXPECT_EQ(AllocatedBytes() - before, 0);
}

TEST(TrackView, ShowsWhatTheVehiclesDo) {
    Scene scene;
    scene.View.ShowStrip();
    const auto picture = [&](const TrackCarPose& pose) {
        scene.View.SetCar(pose);
        return scene.Picture();
    };
    const auto count = [](const std::vector<std::uint8_t>& pixels, auto matches) {
        int found = 0;
        for (std::size_t i = 0; i < pixels.size(); i += 4) found += matches(pixels[i], pixels[i + 1], pixels[i + 2]);
        return found;
    };
    const auto lit = [](int r, int g, int b) { return r > 235 && g < 70 && b < 60; };
    const TrackCarPose still{.X = 130, .Y = -DragStripPlan::LaneOffset};
    TrackCarPose braking = still;
    braking.Braking = true;
    const std::vector<std::uint8_t> alone = picture(still);
    EXPECT_EQ(count(alone, lit), 0);
    EXPECT_GT(count(picture(braking), lit), 15);

    // The ghost is there at once, see-through, and gone without a trace.
    TrackCarPose ahead = still;
    ahead.X += 12;
    ahead.Y += 3;
    scene.View.SetGhost(ahead);
    const auto pale = [](int r, int g, int b) { return b > 130 && b > r + 30 && g > r + 15 && r > 60; };
    const int sky = count(alone, pale);
    EXPECT_GT(count(picture(still), pale), sky + 100);
    scene.View.HideGhost();
    EXPECT_EQ(picture(still), alone);

    const float nose = scene.View.NoseM();
    scene.View.SetVehicle(TrackVehicleKind::Truck);
    EXPECT_GT(scene.View.NoseM(), nose + 1);
    EXPECT_NE(picture(still), alone);
}
