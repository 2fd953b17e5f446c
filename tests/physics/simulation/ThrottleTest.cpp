#include <gtest/gtest.h>

#include "physics/simulation/TestBench.h"

namespace Torvane::Physics {
namespace {

TEST(Throttle, OnlyATurningEngineBreathes) {
    const struct {
        EngineStateKind Engine;
        bool Coasts;
        double AngleDeg;
    } cases[] = {{EngineStateKind::Off, false, 0}, {EngineStateKind::Cranking, false, 0},  {EngineStateKind::Catching, false, 88},
                 {EngineStateKind::On, false, 88}, {EngineStateKind::Stopping, true, 2.2}, {EngineStateKind::Stopping, false, 0}};
    for (const auto& [engine, coasts, angle] : cases) {
        TestBench car;
        car.State.EngineState = engine;
        car.State.StopCoast.Active = coasts;
        car.State.Controls.Throttle = 100;
        car.Throttle.Update(5);
        EXPECT_NEAR(car.State.ThrottleState.AngleDeg, angle, 0.001) << SimEvent::StateName(engine).Str() << coasts;
        EXPECT_EQ(car.State.ThrottleState.Area > 0, angle > 0);
    }
}

TEST(Throttle, OpensWhenTheIdlingEngineSlows) {
    const auto openingAt = [](double rpm, double throttle) {
        TestBench car;
        car.State.Rpm = rpm;
        car.State.Controls.Throttle = throttle;
        car.Throttle.Update(TestCar::Dt);
        return car.State.ThrottleState.PlateTarget;
    };
    EXPECT_GT(openingAt(500, 0), openingAt(850, 0) + 0.01);
    EXPECT_EQ(openingAt(500, 4), openingAt(850, 4));  // the driver has taken over
}

/// A plate that snaps shut at speed would jerk.
TEST(Throttle, AQuickLiftAtSpeedIsSoftened) {
    const struct {
        double Before, Rpm;
        bool Softened;
    } cases[] = {{0.5, 4000, true}, {0.5, 1300, false}, {0.02, 4000, false}};
    for (const auto& [before, rpm, softened] : cases) {
        TestBench car;
        car.State.ThrottleState.LastCommand = before;
        car.State.Rpm = rpm;
        car.Throttle.Update(TestCar::Dt);
        EXPECT_EQ(car.State.ThrottleState.Dashpot > 0, softened) << before << " " << rpm;
    }
}

}  // namespace
}  // namespace Torvane::Physics
