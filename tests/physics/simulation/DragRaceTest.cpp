#include <gtest/gtest.h>

#include "physics/simulation/TestBench.h"

namespace Torvane::Physics {
namespace {

TEST(DragRace, StartsOnGreen) {
    const struct {
        double Ms, Kph;
        const char* Said;
        double Gear;
        std::optional<bool> Won;
    } cases[] = {{2999, 0.7, "", 0, {}}, {2999, 0.9, "抢跑！本局无效，重新开始\n", 0, false}, {3000, 0.9, "GO！\n", 1, {}}};
    for (const auto& [ms, kph, said, gear, won] : cases) {
        TestBench car;
        car.DragRace.Start(12);
        car.Said();
        car.At(ms);
        car.State.Drivetrain.SpeedKph = kph;
        car.DragRace.Update(TestCar::Dt);
        EXPECT_EQ(car.Said(), said);
        EXPECT_EQ(car.State.Controls.Gear, gear) << said;
        EXPECT_EQ(car.DragRace.Race().Won, won) << said;

        car.At(6000);
        car.DragRace.Update(TestCar::Dt);
        EXPECT_EQ(car.DragRace.Race().AiPos > 0, gear == 1) << said;
    }
}

TEST(DragRace, EndsAfter400Metres) {
    const struct {
        double DrivenM, Ms;
        const char* Said;
        double Throttle, OpponentM;
    } cases[] = {
        {200, 6000, "", 100, 123.1}, {399.9, 12000, "冲线！你赢了 AI\n", 0, 400}, {399.9, 12001, "冲线！AI 更快\n", 0, 400}};
    for (const auto& [driven, ms, said, throttle, opponent] : cases) {
        TestBench car;
        DragRaceState& race = car.DragRace.Race();
        race.Active = true;
        race.Enter(DragRaceStage::Run);
        race.AiTime = 12;
        race.DistanceM = driven;
        car.State.Controls.Throttle = 100;
        car.State.Drivetrain.SpeedKph = 180;
        car.At(ms);
        car.DragRace.Update(TestCar::Dt);
        EXPECT_EQ(car.Said(), said);
        EXPECT_EQ(car.State.Controls.Throttle, throttle) << ms;
        EXPECT_NEAR(race.AiPos, opponent, 0.1) << ms;
    }
}

TEST(DragRace, NeedsAnOpponentsTime) {
    TestBench car;
    for (const JsonValue& time : {JsonValue(), JsonValue("12"), JsonValue(0)})
        EXPECT_THROW(car.DragRace.Start(time), std::invalid_argument) << time.ToString();
    EXPECT_FALSE(car.DragRace.Race().Active);
}

}  // namespace
}  // namespace Torvane::Physics
