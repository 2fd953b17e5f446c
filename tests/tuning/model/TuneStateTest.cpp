#include "tuning/model/TuneState.h"

#include <gtest/gtest.h>

#include "physics/values/Js.h"
#include "tuning/TestTune.h"

using namespace Torvane;
using namespace Torvane::Tuning;

TEST(TuneState, BuildsAreReadStrictly) {
    const JsonValue good = EngineBuild().ToJson();
    ASSERT_EQ(good.Count(), 23u);
    EXPECT_EQ(EngineBuild::FromJson(good).ToJson().ToString(), good.ToString());

    const JsonValue extra = good.DeepClone().Set("extra", 1), lacking = good.DeepClone(),
                    text = good.DeepClone().Set("cylinders", "x"), number = good.DeepClone().Set("layout", 3);
    lacking.Remove("lambda");
    EXPECT_EQ(ErrorOf([&] { EngineBuild::FromJson(extra); }), "unsupported engine build key: extra");
    EXPECT_EQ(ErrorOf([&] { EngineBuild::FromJson(lacking); }), "engine build is missing lambda");
    EXPECT_EQ(ErrorOf([&] { EngineBuild::FromJson(text); }), "engine build cylinders must be a number");
    EXPECT_EQ(ErrorOf([&] { EngineBuild::FromJson(number); }), "engine build layout must be a string");
    EXPECT_EQ(ErrorOf([&] { EngineBuild().GetNumber("name"); }), "not a numeric build key: name");
    EXPECT_EQ(ErrorOf([&] { Reinforcement().Get("turbo"); }), "unknown reinforcement key turbo");
}

TEST(TuneState, GearboxValuesThatMayBeAutomatic) {
    AutomaticTransmission gearbox;
    gearbox.Set("upshiftRpm", 6000);
    EXPECT_EQ(gearbox.ToJson(false)["upshiftRpm"].Number(), 6000);
    gearbox.Set("upshiftRpm", std::nullopt);
    EXPECT_TRUE(gearbox.ToJson(false)["upshiftRpm"].IsNull());
    EXPECT_EQ(ErrorOf([&] { gearbox.Set("launchRpm", std::nullopt); }), "launchRpm cannot be null");
    EXPECT_EQ(AutomaticTransmission::FromJson(gearbox.ToJson(true)).LastShiftAt, gearbox.LastShiftAt);
}

TEST(TuneState, ACloneSharesNothing) {
    TuningModel model = DefaultTune();
    const TuneState copy = model.State.Clone();
    const std::string before = Js::Stringify(copy.EngineProfiles.At("v8")) + Js::Stringify(copy.DynoCurve);

    model.State.VehicleTuningByEngine.At("v8").Data["ratios"].SetItem(1, 9);
    model.State.Ranges.At("throttle").SetValue(80.0);
    model.State.EngineProfiles.At("v8")["stockGeometry"].Set("boreMm", 1);
    model.State.DynoCurve["peakHp"].Set("ps", 1);
    model.State.EngineBuildByEngine.At("v8").BoreMm = 1;

    EXPECT_EQ(Js::Stringify(copy.EngineProfiles.At("v8")) + Js::Stringify(copy.DynoCurve), before);
    EXPECT_NE(copy.VehicleTuningByEngine.At("v8").Ratios()[1].Number(), 9);
    EXPECT_EQ(copy.Ranges.At("throttle").Number(), 0);
    EXPECT_NE(copy.EngineBuildByEngine.At("v8").BoreMm, 1);
}
