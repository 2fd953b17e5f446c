#include "ui/session/DynoCurveCache.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "ui/session/DriveFixture.h"

using namespace Torvane;
using namespace Torvane::UI;

TEST(DynoCurveCache, RebuildsTheCurveOnceForABurstOfChanges) {
    DriveFixture f;
    int edits = 0;
    DynoCurveCache dyno(f.Drive, edits);
    dyno.Update(0);
    EXPECT_EQ(dyno.Version, 0);
    dyno.Update(0.01);
    ASSERT_EQ(dyno.Version, 1);
    ASSERT_EQ(dyno.Rpm.size(), 43u);
    EXPECT_EQ(dyno.Rpm.front(), dyno.Start);
    EXPECT_EQ(dyno.Rpm.back(), dyno.Redline);
    EXPECT_EQ(dyno.PeakPs, *std::ranges::max_element(dyno.Ps));
    EXPECT_EQ(dyno.PeakTorque, *std::ranges::max_element(dyno.Torque));
    EXPECT_LT(dyno.PeakWheelPs, dyno.PeakPs);

    const double power = dyno.PeakPs;
    ++edits;
    dyno.Update(0.1);
    ++f.Drive.TuningVersion;
    f.Model.State.DamageByEngine.Set("v8", {.OutputFactor = 0.5});
    dyno.Update(0.1);
    EXPECT_EQ(dyno.Version, 1);
    dyno.Update(0.1);
    EXPECT_EQ(dyno.Version, 2);
    EXPECT_LT(dyno.PeakPs, power);

    // An engine warms up all the time: only steps of two degrees above 104 count.
    const std::pair<double, int> temperatures[] = {{100, 2}, {104, 2}, {105, 2}, {106, 3}, {Physics::JsMath::Infinity, 4}};
    for (const auto& [celsius, version] : temperatures) {
        f.Model.State.EngineTemperatureC = celsius;
        dyno.Update(0.3);
        dyno.Update(0.3);
        EXPECT_EQ(dyno.Version, version) << celsius;
    }
}

TEST(DynoCurveCache, ShowsNoCurveWhereThereIsNone) {
    DriveFixture f;
    const int edits = 0;
    DynoCurveCache dyno(f.Drive, edits);
    dyno.Update(0.1);
    f.Model.State.EngineType = "no such engine";
    dyno.Update(0.3);
    dyno.Update(0.1);
    EXPECT_EQ(dyno.Version, 2);
    EXPECT_TRUE(dyno.Rpm.empty());
    EXPECT_TRUE(std::isnan(dyno.PeakPs));
    EXPECT_FALSE(dyno.Curve);
}
