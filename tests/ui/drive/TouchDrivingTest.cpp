#include <gtest/gtest.h>

#include "platform/input/Input.h"
#include "ui/drive/DriveApp.h"
#include "ui/drive/EngineViewBinding.h"
#include "ui/drive/EngineViewportHub.h"
#include "ui/drive/MobileConsole.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

namespace {

constexpr bool Touch = true;

Point BrakeButton(const DriveApp& app) { return DriveApp::In(*app.Get(".console__actions").Children()[1]); }

TEST(MobileConsole, TwoThumbsDrive) {
    DriveApp app(Touch);
    app.StartEngine();
    app.Drive.SetAutomatic(false);
    app.Press(app.In(".throttle-pad", 0.5f, 0.25f), 0);
    EXPECT_EQ(app.Drive.Throttle(), 75);
    EXPECT_TRUE(app.Get(".throttle-pad").HasClass("is-active"));
    const double gear = app.Drive.Gear();
    app.Press(app.In("+"), 1);
    app.WaitFor([&] { return app.Drive.Gear() != gear; }, 1);
    EXPECT_EQ(app.Drive.Gear(), gear + 1) << "Before the finger lifts";
    EXPECT_EQ(app.Drive.Throttle(), 75);
    app.Lift(1);

    app.Press(BrakeButton(app), 1);
    EXPECT_TRUE(app.Drive.BrakeHeld());
    app.MoveTo(app.In(".throttle-pad", 0.5f, -0.5f), 0);
    EXPECT_EQ(app.Drive.Throttle(), 100) << "Above the pad";
    app.Lift(0);
    EXPECT_EQ(app.Drive.Throttle(), 0);
    EXPECT_TRUE(app.Drive.BrakeHeld());
    app.Wait(0.1);
    EXPECT_NE(app.TextIn(".console__status").find("% · 刹车中"), std::string::npos);
    app.Lift(1);
    EXPECT_FALSE(app.Drive.BrakeHeld());
}

TEST(MobileConsole, ThePadNeedsARunningEngine) {
    DriveApp app(Touch);
    app.Press(app.In(".throttle-pad"));
    EXPECT_TRUE(app.Get(".throttle-pad").HasClass("is-denied"));
    EXPECT_EQ(app.Drive.Throttle(), 0);
    app.Wait(0.15);
    EXPECT_FALSE(app.Get(".throttle-pad").HasClass("is-denied"));
    app.Lift();

    app.StartEngine();
    app.Panel.PointerDown(Platform::MousePointer, Platform::PointerKind::Mouse, 1, app.In(".throttle-pad"), 1);
    EXPECT_EQ(app.Drive.Throttle(), 0) << "the right mouse button";
    app.Panel.PointerUp(Platform::MousePointer, Platform::PointerKind::Mouse, 1, app.In(".throttle-pad"));
    app.Press(app.In(".throttle-pad"));
    EXPECT_EQ(app.Drive.Throttle(), 50);
    app.Drive.Stop();
    app.Wait(0.1);
    EXPECT_FALSE(app.Get(".throttle-pad").HasClass("is-active"));
    EXPECT_FALSE(app.Drive.PointerDrivesThrottle());
}

TEST(MobileConsole, AThumbThatSlipsOffLetsGoOfTheStarter) {
    DriveApp app(Touch);
    const Point start = app.In(".console__power");
    app.Press(start);
    ASSERT_TRUE(app.WaitFor([&] { return app.Drive.State() == "cranking"; }));
    app.MoveTo(start + Point{0, -20});
    app.Frames(3);
    EXPECT_EQ(app.Drive.State(), "cranking");
    app.MoveTo(start + Point{0, -27});
    EXPECT_TRUE(app.WaitFor([&] { return app.Drive.IsOff(); }, 2));
    app.Lift();
    EXPECT_TRUE(app.Drive.IsOff());
}

TEST(MobileConsole, FoldsAndRemembersIt) {
    DriveApp app(Touch);
    const float height = app.Get(".console").Height();
    app.Click("收起");
    app.Frames(2);
    EXPECT_LT(app.Get(".console").Height(), height / 2);
    EXPECT_EQ(app.Find(".throttle-pad"), nullptr);
    EXPECT_TRUE(UiSettings::ConsoleCollapsed());
    EXPECT_NE(app.Find(".btn--start"), nullptr) << "The page's own controls take its place";
    app.Click("驾驶台");
    app.Frames(2);
    EXPECT_EQ(app.Get(".console").Height(), height);
}

TEST(MobileConsole, LetsGoWhenTheUserGoesElsewhere) {
    DriveApp app(Touch);
    app.StartEngine();
    const auto tap = [&app](const char* text) {
        app.Press(app.In(text), 2);
        app.Lift(2);
    };
    const std::tuple<const char*, std::function<void()>, std::function<void()>> cases[] = {
        {"another page", [&] { tap("发动机工坊"); }, [&] { tap("驾驶与仪表"); }},
        {"a race", [&] { app.Drive.SetScene(DriveScene::Circuit); }, [&] { app.Drive.SetScene(DriveScene::Engine); }},
        {"a turned phone", [&] { app.Resize(914, 411); }, [&] { app.Resize(411, 914); }},
        {"a folded console", [&] { tap("收起"); }, [&] { tap("驾驶台"); }}};
    for (const auto& [name, leave, comeBack] : cases) {
        SCOPED_TRACE(name);
        app.Press(app.In(".throttle-pad"), 0);
        app.Press(BrakeButton(app), 1);
        EXPECT_EQ(app.Drive.Throttle(), 50);
        EXPECT_TRUE(app.Drive.BrakeHeld());
        leave();
        app.Frames(2);
        EXPECT_EQ(app.Drive.Throttle(), 0);
        EXPECT_FALSE(app.Drive.BrakeHeld());
        app.Lift(0);
        app.Lift(1);
        comeBack();
        app.Frames(2);
    }
}

TEST(ControlsCard, FingersScrollPastItOrDriveWithIt) {
    DriveApp app(Touch);
    app.Resize(1024, 768);
    app.StartEngine();
    app.Drive.SetAutomatic(false);
    const auto gear = [&](std::size_t number) { return DriveApp::In(*app.Get(".gear-chips").Children()[number]); };
    app.Click(gear(1));
    ASSERT_TRUE(app.WaitFor([&] { return app.Drive.Gear() == 1; }, 2));
    auto& page = static_cast<Platform::ScrollView&>(app.Get(".app__scroll"));
    for (const Point start : {app.In(".controls-card .slider", 0.8f), gear(3), app.In("+ 升挡")}) {
        SCOPED_TRACE(start.X);
        app.Drag(start, start + Point{10, -100});
        EXPECT_GT(page.Offset(), 50);
        page.SetOffset(0);
        app.Wait(0.3);
        EXPECT_EQ(app.Drive.Throttle(), 0);
        EXPECT_EQ(app.Drive.Gear(), 1);
    }
    app.Click("+ 升挡");
    EXPECT_TRUE(app.WaitFor([&] { return app.Drive.Gear() == 2; }, 2));

    app.Press(app.In(".controls-card .slider", 0.1f), 0);
    app.MoveTo(app.In(".controls-card .slider", 0.5f), 0);
    app.Press(app.In("刹车 S"), 1);
    EXPECT_EQ(app.Drive.Throttle(), 50);
    EXPECT_TRUE(app.Drive.BrakeHeld());
    app.Shell.SelectWorkspace("engine");
    EXPECT_FALSE(app.Drive.PointerDrivesThrottle());
    EXPECT_FALSE(app.Drive.BrakeHeld());
}

TEST(MobileConsole, ATapBesideADialogOnlyClosesIt) {
    DriveApp app(Touch);
    app.Resize(914, 411);
    app.StartEngine();
    const Point power = app.In(".console__power");
    app.Click(".topbar__settings");
    app.Frames(2);
    ASSERT_TRUE(app.Panel.Pick(power)->HasClass("modal-host"));
    app.Click(power);
    app.Wait(0.4);
    EXPECT_EQ(app.Find(".modal"), nullptr);
    EXPECT_TRUE(app.Drive.IsOn());
    app.Click(power);
    app.Wait(0.2);
    EXPECT_FALSE(app.Drive.IsOn());
}

TEST(ControlsCard, ATapThatCatchesThePageStopsNoEngine) {
    DriveApp app(Touch);
    app.Resize(1024, 768);
    app.StartEngine();
    auto& page = static_cast<Platform::ScrollView&>(app.Get(".app__scroll"));
    page.SetOffset(app.In(".btn--start").Y);
    app.Frames();
    app.Drag({500, 300}, {500, 400}, 4);
    ASSERT_TRUE(app.WaitFor([&] { return app.In(".btn--start").Y > 100; }, 1));
    const float caught = page.Offset();
    app.Click(app.In(".btn--start"));
    app.Wait(0.2);
    EXPECT_NEAR(page.Offset(), caught, 1);
    EXPECT_TRUE(app.Drive.IsOn());
    app.Click(app.In(".btn--start"));
    app.Wait(0.2);
    EXPECT_FALSE(app.Drive.IsOn());
}

struct Camera {
    Point Orbit, Pan;
    float Zoom = 1;
    int Resets = 0;

    explicit Camera(EngineViewport& viewport) {
        viewport.OrbitBy.Add([this](Point by) { Orbit = Orbit + by; });
        viewport.PanBy.Add([this](Point by) { Pan = Pan + by; });
        viewport.ZoomBy.Add([this](float by) { Zoom *= by; });
        viewport.ZoomStep.Add([this](float by) { Zoom *= by; });
        viewport.WheelBy.Add([this](float by) { Zoom *= by > 0 ? 2 : 0.5f; });
        viewport.ResetRequested.Add([this] { ++Resets; });
    }
};

TEST(EngineViewport, FingersOnTheEngineDontMoveThePage) {
    DriveApp app(Touch);
    Camera camera(app.Page.Viewport());
    auto& scroll = static_cast<Platform::ScrollView&>(app.Get(".app__scroll"));
    const Point start = app.In(".viewport");
    app.Drag(start, start + Point{30, -60});
    EXPECT_NEAR(camera.Orbit.X, 30, 0.01);
    EXPECT_NEAR(camera.Orbit.Y, -60, 0.01);
    EXPECT_EQ(scroll.Offset(), 0);

    app.Press(start, 0);
    app.Press(start + Point{100, 0}, 1);
    app.MoveTo(start + Point{125, 0}, 1);
    EXPECT_NEAR(camera.Zoom, 0.8, 1e-4);
    app.Lift(0);
    app.Lift(1);

    app.Click(start);
    app.Click(start);
    EXPECT_EQ(camera.Resets, 1);

    // Its buttons are buttons, and beside it the page scrolls.
    app.Click("放大");
    EXPECT_NEAR(camera.Zoom, 0.64, 1e-4);
    app.Click("半剖");
    EXPECT_EQ(app.Page.Viewport().Mode(), EngineStructureMode::Solid);
    const Point below = app.In(".cockpit__primary", 0.5f, 0.9f);
    app.Drag(below, below + Point{0, -150});
    EXPECT_GT(scroll.Offset(), 50);
}

TEST(EngineViewport, TheMouseTurnsShiftsAndZooms) {
    DriveApp app;
    EngineViewport& viewport = app.Page.Viewport();
    Camera camera(viewport);
    const Point start = app.In(".viewport");
    app.Drag(start, start + Point{40, 0});
    EXPECT_EQ(camera.Orbit, (Point{40, 0}));

    auto& input = Platform::Input::Current();
    const float scale = app.Panel.PixelsPerPoint();
    input.MouseDown((start + Point{40, 0}) * scale, 2);
    app.MoveTo(start);
    input.MouseUp(start * scale, 2);
    app.Frames();
    EXPECT_EQ(camera.Pan, (Point{-40, 0}));

    app.Wheel(start, -1);
    EXPECT_EQ(camera.Zoom, 2) << "Towards the user moves away";
    EXPECT_EQ(static_cast<Platform::ScrollView&>(app.Get(".app__scroll")).Offset(), 0);

    app.Click("俯视");
    EXPECT_EQ(viewport.View(), EngineViewAngle::Top);
    input.MouseDown(start * scale, 0, 2);
    app.Frames();
    EXPECT_EQ(camera.Resets, 1);
    EXPECT_EQ(viewport.View(), EngineViewAngle::Iso);
}

TEST(EngineViewport, TwoPointersPinch) {
    Platform::Panel panel;
    auto& viewport = panel.Root().Make<EngineViewport>();
    viewport.Set(StyleProperty::Width, 300.0f);
    viewport.Set(StyleProperty::Height, 200.0f);
    Ui::Show(viewport.Overlay(), false);
    panel.SetSize(300, 200, 1);
    panel.Update(0);
    Camera camera(viewport);
    constexpr auto Finger = Platform::PointerKind::Touch;
    constexpr int First = Platform::FirstTouchPointer;
    panel.PointerDown(First, Finger, 0, {100, 100}, 1);
    panel.PointerDown(First + 1, Finger, 0, {200, 100}, 1);
    panel.PointerMove(First + 1, Finger, {225, 100});
    EXPECT_FLOAT_EQ(camera.Zoom, 0.8f);
    EXPECT_EQ(camera.Pan, (Point{12.5f, 0}));
    panel.PointerUp(First, Finger, 0, {100, 100});
    panel.PointerMove(First + 1, Finger, {230, 100});
    EXPECT_EQ(camera.Orbit, (Point{5, 0}));
    EXPECT_EQ(viewport.PixelSize().Width, 300);
}

TEST(EngineViewport, IsKnownWhileItStandsInAPanel) {
    std::vector<const EngineViewport*> told;
    const Subscription listening =
        EngineViewportHub::ActiveChanged.Subscribe([&](const EngineViewport* viewport) { told.push_back(viewport); });
    const EngineViewport* first = nullptr;
    {
        Platform::Panel panel;
        first = &panel.Root().Make<EngineViewport>();
        EXPECT_EQ(EngineViewportHub::Active(), first);
        panel.Root().Clear();
        EXPECT_EQ(EngineViewportHub::Active(), nullptr);
        panel.Root().Make<EngineViewport>();
    }
    EXPECT_EQ(EngineViewportHub::Active(), nullptr);
    ASSERT_EQ(told.size(), 4u);
    EXPECT_EQ(told[0], first);
}

TEST(EngineViewBinding, AHiddenEngineRests) {
    DriveApp app;
    auto& view = app.App.Add<Visuals::EngineView>(&app.Runner);
    EngineViewBinding binding(view, app.Runner, app.Page.Viewport(), app.Drive);
    const auto frame = [&] {
        app.Frames();
        binding.Tick();
    };
    frame();
    frame();
    EXPECT_TRUE(view.IsEnabled());
    EXPECT_NE(view.TargetTexture(), 0u);
    EXPECT_EQ(app.Find(".viewport__placeholder"), nullptr);

    auto& scroll = static_cast<Platform::ScrollView&>(app.Get(".app__scroll"));
    scroll.SetOffset(2000);
    frame();
    frame();
    EXPECT_FALSE(view.IsEnabled());
    int models = 0;
    view.ModelChanged.Add([&] { ++models; });
    app.Shell.Session()->SetBuildValue("boreMm", 100);
    app.Shell.Session()->SetBuildValue("boreMm", 101);
    frame();
    EXPECT_EQ(models, 0);
    scroll.SetOffset(0);
    frame();
    frame();
    EXPECT_TRUE(view.IsEnabled());
    EXPECT_EQ(models, 1);
}

}  // namespace

}  // namespace Torvane::UI
