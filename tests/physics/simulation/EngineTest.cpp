#include <gtest/gtest.h>

#include "physics/simulation/TestCar.h"
#include "physics/simulation/TuningRealism.h"

namespace Torvane::Physics {
namespace {

TEST(AppBehavior, CalibrationTable) {
    for (const char* refused : {"[1.2]", R"([1, "2"])", "[1, null, 2]", "{}"})
        EXPECT_FALSE(AppBehaviorConfig::BindTable(Json(refused))) << refused;
    const std::vector<double> table = *AppBehaviorConfig::BindTable(Json("[0.9, 1, 1.2]"));
    for (const auto& [x, factor] : std::initializer_list<std::pair<double, double>>{
             {-3, 0.9}, {JsMath::NaN, 0.9}, {0.25, 0.95}, {0.75, 1.1}, {1, 1.2}, {7, 1.2}})
        EXPECT_DOUBLE_EQ(AppBehaviorConfig::OpenCalibrationFactor(table, x), factor) << x;
}

TEST(TuningRealism, IgnitionAgainstTheFuel) {
    using namespace AppTuningRealism;
    // Octane deficit, advance asked for, factor, knock left.
    const double cases[][4] = {{0, 0, 1, 0},
                               {10, 0, 0.91, 0},
                               {20, 0, 1 - 0.0009 * 225, 5},
                               {0, 5, 1 - 0.0009 * 4, 2},
                               {0, -10, 0.91, 0},
                               {JsMath::NaN, JsMath::NaN, 1, 0}};
    for (const auto& [deficit, bias, factor, knock] : cases) {
        EXPECT_DOUBLE_EQ(IgnitionFactor(deficit, bias).Factor, factor) << deficit << " " << bias;
        EXPECT_DOUBLE_EQ(IgnitionFactor(deficit, bias).KnockDeg, knock) << deficit << " " << bias;
    }
    EXPECT_DOUBLE_EQ(OctaneRequirement(10, 100, 360, 0.88), 88.6 + 7.5 + 50.0 / 12);
    EXPECT_DOUBLE_EQ(TurboSizeFactor(2, 1, 50), 1.08);
    EXPECT_DOUBLE_EQ(TurboSizeFactor(0.5, 1, 50), 0.84);
    // Boost on the same fuel gains more in a diesel, which cannot knock.
    const double petrol = InductionSwapFactor("na", "turbo", 0, 120, 1, 1, 11, 95);
    const double diesel = InductionSwapFactor("na", "turbo", 0, 120, 1, 1, 11, JsMath::Infinity);
    EXPECT_GT(petrol, 1);
    EXPECT_GT(diesel, petrol);
    EXPECT_DOUBLE_EQ(InductionSwapFactor("na", "na", 0, 0, 1, 1, 10, 95), 1);
}

}  // namespace
}  // namespace Torvane::Physics
