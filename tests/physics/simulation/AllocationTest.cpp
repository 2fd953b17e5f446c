#include <gtest/gtest.h>

#include "base/AllocatedBytes.h"
#include "physics/simulation/TestCar.h"

namespace Torvane::Physics {
namespace {

/// Driven in gear at the limiter, wearing, with pops, shifts and alerts that have all happened before.
TEST(Steady, StepsAllocateNothing) {
    TestCar car(TestConfig().Set("lifetimeSimulationEnabled", true));
    car.Start();
    const JsonValue up = Json(R"({"type": "shift", "delta": 1})");
    const auto drive = [&](double seconds) {
        for (int i = 0; i < seconds * 240; ++i) {
            car.Sim.Step(TestCar::Dt);
            car.Events.clear();
            car.Sim.DrainEvents(car.Events);
        }
    };
    car.Sim.Command(up);
    car.Set(R"({"throttle": 100})");
    drive(8);
    car.Sim.Command(up);
    car.Set(R"({"throttle": 0})");
    drive(1);
    car.Set(R"({"throttle": 80})");
    drive(1);

    const std::int64_t before = AllocatedBytes();
    drive(10);
    EXPECT_EQ(AllocatedBytes(), before);
    EXPECT_GT(car.Sim.Rpm(), 3000);
    EXPECT_GT(before, 0);
}

}  // namespace
}  // namespace Torvane::Physics
