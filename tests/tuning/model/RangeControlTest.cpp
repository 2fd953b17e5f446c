#include "tuning/model/RangeControl.h"

#include <gtest/gtest.h>

using namespace Torvane;
using namespace Torvane::Tuning;

namespace {

using Limit = std::optional<Text>;

struct Proposal {
    Limit Min, Max, Step, Default;
    const char* Proposed;
    const char* Expected;
};

constexpr Limit None;

}  // namespace

TEST(RangeControl, BringsProposalsOntoItsGrid) {
    const Proposal cases[] = {
        {"0", "10", "0.1", None, "0.35", "0.4"},
        {"0", "10", "0.1", None, "-5", "0"},
        {"0", "10", "0.1", None, "abc", "5"},
        {"0", "10", "0.1", None, "1e1", "10"},
        {"0", "1", "0.1", None, "0.3", "0.3"},
        {"1", "10", "2", None, "10", "9"},
        {"1", "10", "2", None, "6", "7"},
        {None, "5", "10", "7", "4", "4"},  // the grid -3, 7, 17 has no value in the range
        {"0", "5", "10", "7", "4", "0"},
        {"0", "-5", None, None, "250", "100"},
        {None, None, "1", "0.5", "3.2", "3.5"},
        {"0", "10", "ANY", None, "3.14159", "3.14159"},
        {"0", "10", "0", None, "3.4", "3"},
        {"0", "10", "-1", None, "3.4", "3"},
        {"0", "10", "", None, "3.4", "3"},
        {"-10", "10", "1", None, "-2.5", "-2"},
        {"60.199999999999996", "130", ".5", None, "86", "86.2"},
        {"0", "1", "1e-7", None, "0.12345678", "0.1234568"},
        {"0", "1e21", "1", None, "1e20", "100000000000000000000"},
        {"-7.9e28", "7.9e28", "1e-7", None, "12.5", "12.5"},
        {"0", "10", "any", None, "+4", "5"},
        {"0", "10", "any", None, " 4", "5"},
        {"0", "10", "any", None, "4.", "5"},
        {"0", "10", "any", None, "4e", "5"},
        {"0", "10", "any", None, ".5", "0.5"},
        {"0", "5", "any", None, "", "2.5"},
    };
    for (const Proposal& c : cases) {
        RangeControl control("x", c.Min, c.Max, c.Step, c.Default);
        control.SetValue(c.Proposed);
        EXPECT_EQ(control.Value(), c.Expected) << c.Proposed << " in " << c.Min.value_or("-").Str() << " to "
                                               << c.Max.value_or("-").Str() << " by " << c.Step.value_or("-").Str();
    }
}

TEST(RangeControl, FollowsItsDefaultUntilItIsSet) {
    RangeControl control("x", "0", "10", "5", "7");
    EXPECT_EQ(control.Number(), 5);
    control.SetMin(6);
    EXPECT_EQ(control.Number(), 6);
    EXPECT_FALSE(control.HasDirtyValue());

    control.SetStep("1");
    control.SetValue(9.0);
    EXPECT_TRUE(control.HasDirtyValue());
    control.SetMax(8);
    EXPECT_EQ(control.Number(), 8);
    control.SetMax(10);
    EXPECT_EQ(control.Number(), 8);
}

TEST(RangeControl, TextsAloneLeaveTheValueAsItWasSet) {
    RangeControl control("x", "0", "10", "5", "7");
    control.DefaultValue("4");
    control.Step("1");
    EXPECT_EQ(control.Value(), "4");
    control.SetValue("6");
    control.Max("5");
    EXPECT_EQ(control.Value(), "6");
    control.Resanitize();
    EXPECT_EQ(control.Value(), "5");

    control.Restore("0", "10", "1", "12");
    EXPECT_EQ(control.Number(), 12);
    control.Restore("0", "3", "1", None);
    EXPECT_FALSE(control.HasDirtyValue());
    EXPECT_EQ(control.Number(), 3);
}
