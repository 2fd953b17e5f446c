#include <gtest/gtest.h>

#include "physics/simulation/TestBench.h"

namespace Torvane::Physics {
namespace {

/// With a redline of 7,000 rpm the fuel is cut at 6,979 rpm.
bool CutsAt(TestBench& car, double ms, double rpm) {
    car.At(ms);
    car.State.Rpm = rpm;
    car.Limiter.Update();
    return car.Limiter.Cuts();
}

TEST(RevLimiter, SportCutsAreShort) {
    const struct {
        double Gear, Ms, Rpm;
        bool Cuts;
    } cases[] = {
        {0, 83, 7100, true},  {0, 84, 7100, false},                       // however fast the engine still turns
        {2, 37, 7100, true},  {2, 38, 7100, false}, {0, 24, 6850, true},  // already slow enough
        {0, 25, 6850, false}, {0, 25, 6860, true},
    };
    for (const auto& [gear, ms, rpm, cuts] : cases) {
        TestBench car;
        car.State.Controls.Gear = gear;
        ASSERT_TRUE(CutsAt(car, 0, 7100));
        EXPECT_EQ(CutsAt(car, ms, rpm), cuts) << gear << " " << ms << " " << rpm;
    }
}

TEST(RevLimiter, EveryCutIsHeardAndFollowedByFuel) {
    TestBench car;
    EXPECT_TRUE(CutsAt(car, 0, 7100));
    EXPECT_FALSE(CutsAt(car, 84, 7100));
    EXPECT_FALSE(CutsAt(car, 100, 7100));
    EXPECT_TRUE(CutsAt(car, 101, 7100));
    EXPECT_EQ(car.Happened().size(), 2u);
}

TEST(RevLimiter, PlainCutsLastThroughTheirBand) {
    TestBench car;
    car.Config.AppBehavior.SportLimiter = false;
    for (const auto& [rpm, cuts] :
         std::initializer_list<std::pair<double, bool>>{{6975, false}, {6980, true}, {6670, true}, {6660, false}, {6975, false}})
        EXPECT_EQ(CutsAt(car, 0, rpm), cuts) << rpm;
}

/// Whatever the engine weighs, the held throttle brings it back to the cut in 40 ms.
TEST(RevLimiter, BouncesInASteadyRhythm) {
    TestBench car;
    car.State.Rpm = 6979 - 126;
    for (const double rate : {3.0, 8.0, 20.0}) {
        const double target = car.Limiter.SportTarget(7000, 7000, false, rate, 7000);
        EXPECT_NEAR(target + (car.State.Rpm - target) * std::exp(-0.04 * rate), 6979, 0.01) << rate;
    }
}

TEST(RevLimiter, WithoutFuelTheWheelsHoldTheEngine) {
    TestBench car;
    car.State.Drivetrain.ShaftRpm = 5000;
    car.State.Rpm = 6900;
    car.Limiter.Coast(0.1, {.Lock = 1});
    EXPECT_DOUBLE_EQ(car.State.Rpm, 5000);
    car.Limiter.Coast(60, {.Lock = 0});
    EXPECT_DOUBLE_EQ(car.State.Rpm, 850);
}

}  // namespace
}  // namespace Torvane::Physics
