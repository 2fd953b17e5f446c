#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "harness/TestApp.h"
#include "ui/kit/NumberLabel.h"
#include "ui/kit/NumberText.h"

using namespace Torvane;
using namespace Torvane::UI;

TEST(NumberText, SplitsNumbers) {
    const struct {
        double Value;
        int Decimals;
        bool Group;
        const char *Integer, *Fraction;
    } cases[] = {
        {-0.3, 0, false, "-0", ""},       {-0.04, 1, false, "-0", ".0"},
        {-0.0, 1, false, "-0", ".0"},     {2.5, 0, false, "3", ""},
        {-2.5, 0, false, "-2", ""},       {0.05, 1, false, "0", ".1"},
        {-0.05, 1, false, "-0", ".1"},    {1234.5678, 2, true, "1,234", ".57"},
        {9.9996, 5, false, "10", ".000"}, {-1234567, 0, true, "-1,234,567", ""},
        {12345, 0, true, "12,345", ""},   {-1234, 0, false, "-1234", ""},
        {NAN, 1, false, "—", ""},         {INFINITY, 0, false, "—", ""},
        {1e300, 0, false, "—", ""},       {-3.14159, 3, false, "-3", ".142"},
    };
    for (const auto& each : cases) {
        const NumberText::Parts parts = NumberText::Split(each.Value, each.Decimals, each.Group);
        EXPECT_EQ(parts.Integer, each.Integer) << each.Value;
        EXPECT_EQ(parts.Fraction, each.Fraction) << each.Value;
        EXPECT_EQ(parts.IsNumber, parts.Integer != NumberText::Dash) << each.Value;
    }
}

TEST(NumberText, EveryTextIsMadeOnce) {
    NumberText::Misses = 0;
    NumberText::Int(20000);
    NumberText::Int(12000, true);
    EXPECT_EQ(NumberText::Misses, 0);
    const Text first = NumberText::Int(31415926);
    EXPECT_EQ(NumberText::Int(31415926).Data(), first.Data());
    EXPECT_EQ(NumberText::Misses, 1);
    NumberText::Prewarm(-31415926, -31415920, true);
    EXPECT_EQ(NumberText::Int(-31415920, true), "-31,415,920");
    EXPECT_EQ(NumberText::Misses, 1);
}

TEST(TextCache, AnswersWhenItIsFull) {
    std::string asked;
    TextCache cache(
        [&](std::int64_t key) {
            asked += std::to_string(key);
            return Text(std::to_string(key) + " °C");
        },
        2);
    for (const int key : {1, 2, 1, 3, 3}) EXPECT_EQ(cache.Get(key), std::to_string(key) + " °C");
    EXPECT_EQ(asked, "1233");
}

TEST(NumberLabel, ShowsTheUnitWithANumberOnly) {
    Platform::Panel panel;
    auto& label = panel.Root().Make<NumberLabel>("km/h");
    EXPECT_EQ(TestApp::Texts(label), "—\n");
    label.SetValue(112.36, 1);
    EXPECT_EQ(TestApp::Texts(label), "112\n.4\nkm/h\n");
    label.SetValue(NAN, 1);
    EXPECT_EQ(TestApp::Texts(label), "—\n");
    label.SetSigned(3.2, 1);
    EXPECT_EQ(TestApp::Texts(label), "+3\n.2\nkm/h\n");
    label.SetSigned(-0.0);
    EXPECT_EQ(TestApp::Texts(label), "-0\nkm/h\n");
}
