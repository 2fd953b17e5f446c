#include "ui/race/RaceScreen.h"

#include <gtest/gtest.h>

#include "base/AllocatedBytes.h"
#include "ui/drive/DriveApp.h"
#include "ui/kit/UiSettings.h"
#include "ui/shell/DeviceAutotest.h"

using namespace Torvane;
using namespace Torvane::UI;
using Platform::Key;

namespace {

struct RaceApp : DriveApp {
    explicit RaceApp(const Text& engine = "v8") : DriveApp(false, engine) {
        // The road is drawn on the processor.
        Resize(800, 400);
        StartEngine();
    }
    const Runtime::SimFrame& Frame() const { return *Drive.Frame(); }
    std::string Banner() const { return Find(".rs-banner") ? TextIn(".rs-banner") : ""; }
};

}  // namespace

TEST(RaceScreen, ACircuitIsDrivenByKeys) {
    RaceApp app;
    app.Click("赛道");
    ASSERT_TRUE(app.Find("选择赛道"));
    app.Click("综合赛道");
    ASSERT_TRUE(app.Shell.Race()->IsOpen());
    EXPECT_FALSE(app.Find(".page--drive"));
    app.Frames(2);
    EXPECT_EQ(app.TextIn(".rs-cluster").substr(0, 3), "0 k");
    EXPECT_NE(app.TextIn(".rs-cluster").find("左直角弯"), std::string::npos);

    app.Hold(Key::W);
    app.Wait(2);
    EXPECT_GT(app.Frame().Drivetrain.SpeedKph, 30);
    const double heading = app.Frame().Track.Heading;
    app.Hold(Key::A);
    app.Wait(0.5);
    EXPECT_GT(app.Frame().Track.Heading, heading);
    app.Release(Key::A);
    app.Release(Key::W);

    app.Strike(Key::B);
    EXPECT_FALSE(app.Drive.BrakeAssist);
    EXPECT_FALSE(UiSettings::RaceBrakeAssist());
    app.Hold(Key::S);
    EXPECT_TRUE(app.WaitFor([&] { return app.Frame().Drivetrain.SpeedKph < 2; }));
    app.Release(Key::S);

    app.Hold(Key::W);
    app.Strike(Key::Escape);
    app.Frames(2);
    EXPECT_FALSE(app.Shell.Race()->IsOpen());
    EXPECT_TRUE(app.Find(".page--drive"));
    // The key is still down, but was given back.
    EXPECT_EQ(app.Drive.Throttle(), 0);
}

TEST(RaceScreen, ADragRaceRunsToItsResult) {
    RaceApp app("hellcat");
    app.Click("加速赛");
    app.Frames(2);
    EXPECT_NE(app.TextIn(".rs-cluster").find("和 AI 并排起跑"), std::string::npos);
    app.Click("开始");
    app.Wait(0.5);
    EXPECT_EQ(app.Banner(), "3");
    ASSERT_TRUE(app.WaitFor([&] { return app.Frame().DragRace.StageKind == Runtime::DragRaceStage::Run; }));
    app.Frames(2);
    EXPECT_EQ(app.Banner(), "GO！");
    ASSERT_TRUE(app.WaitFor([&] { return app.Frame().DragRace.StageKind == Runtime::DragRaceStage::Finished; }, 30));
    app.Frames(2);
    EXPECT_TRUE(app.Banner() == "你赢了！" || app.Banner() == "AI 先到") << app.Banner();
    EXPECT_TRUE(app.Find("再来一次"));
    EXPECT_EQ(app.TextIn(".rs-lap").find("本次最佳 --"), std::string::npos);
}

// What the simulation reports of the car decides what is said; the worst comes first.
TEST(RaceScreen, SaysWhatIsWrong) {
    RaceApp app;
    app.Drive.SetScene(DriveScene::Circuit);
    app.Frames(3);
    app.Runner.Bridge()->Pause();
    app.Frames(2);
    auto& frame = const_cast<Runtime::SimFrame&>(app.Frame());
    frame.Track.Wall = true;
    app.Frames();
    EXPECT_EQ(app.Banner(), "撞到护栏");
    EXPECT_TRUE(app.Find(".rs-rescue"));
    frame.Track.Off = true;
    app.Frames();
    EXPECT_EQ(app.Banner(), "冲出赛道 · 这一圈不计最佳");
    frame.Track.WrongWay = true;
    app.Frames();
    EXPECT_EQ(app.Banner(), "方向反了");
    frame.Track.Wall = frame.Track.Off = frame.Track.WrongWay = false;
    app.Drive.BrakeAssist = false;
    frame.Track.LimitKph = 100;
    frame.Drivetrain.SpeedKph = 120;
    app.Frames();
    EXPECT_EQ(app.Banner(), "刹车！");

    frame.Brakes = {.Present = true, .TempC = 605, .Fade = 0.9};
    frame.Track.Slip = 0.2;
    frame.Track.LapMs = 83460;
    frame.Track.Timing = true;
    app.Frames();
    EXPECT_TRUE(app.Get(".rs-pedal--brake").HasClass("is-hot"));
    EXPECT_EQ(app.TextIn(".rs-pedal__temp"), "600 °C");
    EXPECT_TRUE(app.Find(".rs-corner__angle"));

    app.Frames(20);
    const std::int64_t before = AllocatedBytes();
    for (int i = 0; i < 20; i++) app.Shell.Race()->Refresh(1 / 60.0f);
    EXPECT_EQ(AllocatedBytes() - before, 0);
}

TEST(DeviceAutotest, UnderstandsItsRequest) {
    using Request = DeviceAutotest::Request;
    const struct {
        const char* Text;
        double Seconds;
    } races[] = {{"race", 30}, {"race:2", 5}, {"race:1000", 300}, {"race:abc", 30}, {"race:nan", 30}, {"race: 12.5 ", 12.5}};
    for (const auto& race : races) {
        EXPECT_TRUE(Request::Parse(race.Text).Race);
        EXPECT_EQ(Request::Parse(race.Text).Seconds, race.Seconds) << race.Text;
    }
    EXPECT_EQ(Request::Parse("75").Throttle, 75);
    EXPECT_EQ(Request::Parse("150").Throttle, 150);
    EXPECT_EQ(Request::Parse("fast").Throttle, 40);
}
