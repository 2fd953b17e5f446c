#include <gtest/gtest.h>

#include "physics/simulation/TestBench.h"

namespace Torvane::Physics {
namespace {

/// A cylinder fires every 180 degrees; a step at 6,000 rpm turns the crank by 150.
TEST(Crank, FlashesWhenACylinderFires) {
    const struct {
        EngineStateKind Engine;
        double From, To, Flash;
    } cases[] = {{EngineStateKind::On, 10, 160, 0.5 - 8.0 / 240},
                 {EngineStateKind::On, 100, 250, 1},
                 {EngineStateKind::On, 650, 80, 1},
                 {EngineStateKind::Cranking, 100, 250, 0},
                 {EngineStateKind::Off, 100, 100, 0.5 - 4.0 / 240}};
    for (const auto& [engine, from, to, flash] : cases) {
        TestBench car;
        car.State.EngineState = engine;
        car.State.Rpm = 6000;
        car.State.CrankDegrees = from;
        car.State.FiringFlash = 0.5;
        car.Crank.Advance(TestCar::Dt);
        EXPECT_NEAR(car.State.CrankDegrees, to, 1e-9);
        EXPECT_NEAR(car.State.FiringFlash, flash, 1e-9) << SimEvent::StateName(engine).Str() << from;
    }
}

/// Some 400 firings of each cylinder at 6,000 rpm.
TEST(Cylinders, ABrokenIgnitionMissesInOneOfThem) {
    TestBench car;
    car.State.Rpm = 6000;
    car.Config.FaultChallenge.Fault = EngineFault::Misfire;
    std::vector<double> misses(4), firings(4);
    for (int step = 0; step < 2000; ++step) {
        car.Cylinders.Update(TestCar::Dt);
        for (std::size_t i = 0; i < 4; ++i) {
            const CylinderState& cylinder = car.Cylinders.All()[i];
            if (cylinder.CycleCount == firings[i]) continue;
            firings[i] = cylinder.CycleCount;
            misses[i] += cylinder.Burn < 0.4;
        }
    }
    EXPECT_NEAR(misses[0] / firings[0], 0.85, 0.05);
    for (std::size_t i = 1; i < 4; ++i) EXPECT_EQ(misses[i], 0) << i;
}

/// The second to fire is the third cylinder.
TEST(Cylinders, ALeakCostsTorqueInItsPlace) {
    const auto torqueOf = [](double leak) {
        TestBench car;
        car.State.Rpm = 6000;
        car.State.EngineFlow.FuelKgS = 0.004;
        car.Damage.Engine->Cylinder(3)->Leak = leak;
        double torque[2] = {};
        for (int step = 0; step < 240; ++step) {
            car.Cylinders.Update(TestCar::Dt);
            torque[0] += car.Cylinders.All()[0].TorqueNm;
            torque[1] += car.Cylinders.All()[1].TorqueNm;
        }
        return std::pair(torque[0], torque[1]);
    };
    EXPECT_EQ(torqueOf(0.6).first, torqueOf(0).first);
    EXPECT_LT(torqueOf(0.6).second, 0.75 * torqueOf(0).second);
}

}  // namespace
}  // namespace Torvane::Physics
