#include "ui/drive/RaceView.h"

#include <gtest/gtest.h>

#include <cmath>

#include "ui/drive/DriveApp.h"

namespace Torvane::UI {

namespace {

using Runtime::TrackLayout;

TEST(RaceView, NamesTheWholeBend) {
    const auto layout = [](double radius, double degrees) {
        return TrackLayout("test", "", "", {{.Length = 200}, {.Radius = radius, .AngleDeg = degrees}, {.Length = 900}});
    };
    const struct {
        double Radius, Degrees;
        const char* Name;
    } cases[] = {{50, 90, "左直角弯"}, {50, -90, "右直角弯"}, {80, -40, "右小弯"}, {80, 60, "左弯"}, {30, 180, "左发卡弯"}};
    for (const auto& c : cases) {
        const TrackLayout track = layout(c.Radius, c.Degrees);
        const auto corner = RaceView::NextCorner(track, 20);
        ASSERT_TRUE(corner) << c.Name;
        EXPECT_EQ(corner->Name, c.Name);
        EXPECT_NEAR(corner->DistanceM, 180, 15);
        EXPECT_NEAR(corner->PeakCurvature, 1 / c.Radius, 0.1 / c.Radius);
        // In the bend its name stays.
        EXPECT_EQ(RaceView::NextCorner(track, 200 + c.Radius * std::fabs(c.Degrees) / 100)->Name, c.Name);
    }
    EXPECT_FALSE(RaceView::NextCorner(layout(50, 90), 300));
    EXPECT_FALSE(RaceView::NextCorner(TrackLayout::ById("endless"), 0));
}

TEST(RaceView, IsHiddenButCanRace) {
    DriveApp app;
    app.StartEngine();
    EXPECT_FALSE(app.Find(".race-view"));
    const auto& buttons = app.Page.Race().Find("race-hud__buttons")->Children();
    for (const std::size_t pressed : {1, 0}) {
        static_cast<PressButton&>(*buttons[pressed]).Clicked();
        app.Wait(0.2);
        EXPECT_EQ(app.Drive.Frame()->DragRace.Active, pressed == 1);
    }
}

}  // namespace

}  // namespace Torvane::UI
