#include <gtest/gtest.h>

#include "physics/simulation/TestBench.h"

namespace Torvane::Physics {
namespace {

TEST(Brakes, LoseHalfTheirStrengthToHeat) {
    for (const auto& [tempC, strength] :
         std::initializer_list<std::pair<double, double>>{{25, 1}, {550, 1}, {675, 0.75}, {800, 0.5}, {1200, 0.5}})
        EXPECT_DOUBLE_EQ(Brakes::Fade(tempC), strength) << tempC;
}

TEST(Brakes, SayOnceThatTheyAreHotAndOnceThatTheyAreBack) {
    TestBench car;
    // 7 J warm the brakes of each kilogram by one degree.
    const auto brake = [&](double warmerC) {
        car.Brakes.Heat(1, 7 * warmerC, 1, 1);
        return car.Said();
    };
    const auto roll = [&](double seconds) {
        car.Brakes.Heat(seconds, 0, 1, 1);
        return car.Said();
    };
    EXPECT_EQ(brake(555), "");
    EXPECT_EQ(brake(30), "刹车过热：制动力下降，少踩刹车让它凉一凉\n");
    EXPECT_EQ(brake(30), "");
    EXPECT_EQ(roll(30), "");
    EXPECT_EQ(roll(30), "刹车凉下来了：制动力恢复\n");
    EXPECT_EQ(roll(30), "");
}

/// Larger brakes are built than any tyre can use.
TEST(Brakes, AreAsStrongAsBuilt) {
    for (const auto& [built, strength, most] : std::initializer_list<std::tuple<double, double, double>>{
             {JsMath::NaN, 1, 1}, {20, 0.4, 0.4}, {120, 1.2, 1.2}, {200, 1.6, 1.25}}) {
        TestBench car;
        car.Config.Transmission.BrakeForce = built;
        car.Brakes.BeginStep();
        EXPECT_DOUBLE_EQ(car.Brakes.Strength(), strength) << built;
        EXPECT_DOUBLE_EQ(car.Brakes.Most(), most) << built;
    }
}

}  // namespace
}  // namespace Torvane::Physics
