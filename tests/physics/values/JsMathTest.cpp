#include "physics/values/JsMath.h"

#include <gtest/gtest.h>

#include <random>

#include "physics/values/Js.h"

using namespace Torvane::Physics;
using JsMath::Infinity;
using JsMath::NaN;

namespace {

void ExpectSame(double actual, double expected) {
    EXPECT_TRUE((std::isnan(actual) && std::isnan(expected)) ||
                (actual == expected && std::signbit(actual) == std::signbit(expected)))
        << actual << " is not " << expected;
}

}  // namespace

TEST(JsMath, ComparesWithNaNAndSignedZeros) {
    ExpectSame(JsMath::Max(-0.0, 0.0), 0.0);
    ExpectSame(JsMath::Max(0.0, -0.0), 0.0);
    ExpectSame(JsMath::Max(-0.0, -0.0), -0.0);
    ExpectSame(JsMath::Min(0.0, -0.0), -0.0);
    ExpectSame(JsMath::Min(-0.0, 0.0), -0.0);
    ExpectSame(JsMath::Max(NaN, 1), NaN);
    ExpectSame(JsMath::Min(1, NaN), NaN);
    ExpectSame(JsMath::Clamp(5, 10, 0), 0);
    ExpectSame(JsMath::Clamp(NaN, 0, 1), NaN);
    ExpectSame(JsMath::Smoothstep(1, 1, 1), NaN);
    ExpectSame(JsMath::Smoothstep(2, 1, 1), 1);
    ExpectSame(JsMath::Smoothstep(0, 1, 1), 0);
}

TEST(JsMath, RoundsAndConverts) {
    ExpectSame(JsMath::Round(-0.5), -0.0);
    ExpectSame(JsMath::Round(0.49999999999999994), 0);
    ExpectSame(JsMath::Round(-2.5), -2);
    ExpectSame(JsMath::Round(2.5), 3);
    ExpectSame(JsMath::Round(0x1p52 - 0.5), 0x1p52);
    EXPECT_EQ(JsMath::ToUint32(-1), 4294967295u);
    EXPECT_EQ(JsMath::ToInt32(4294967295.0), -1);
    EXPECT_EQ(JsMath::ToUint32(0x1p32 + 5.9), 5u);
    EXPECT_EQ(JsMath::ToUint32(-0x1p70 - 0x1p20), 4293918720u);
    EXPECT_EQ(JsMath::ToUint32(NaN), 0u);
    EXPECT_EQ(JsMath::LcgNext(0), 1013904223);
    EXPECT_EQ(JsMath::LcgNext(1013904223), 1196435762);
}

TEST(JsMath, KernelsFollowTheLibraryWithinAnUlp) {
    ExpectSame(JsMath::Log2(8), 3);
    ExpectSame(JsMath::Log2(1), 0);
    ExpectSame(JsMath::Log2(0), -Infinity);
    ExpectSame(JsMath::Log2(-1), NaN);
    ExpectSame(JsMath::Expm1(1e-300), 1e-300);
    ExpectSame(JsMath::Expm1(-40), -1);
    ExpectSame(JsMath::Expm1(710), Infinity);
    std::mt19937_64 random(7);
    std::uniform_real_distribution<double> exponents(-45, 709);
    for (int i = 0; i < 20000; ++i) {
        const double x = i % 2 ? exponents(random) : exponents(random) / 700;
        EXPECT_NEAR(JsMath::Expm1(x) / std::expm1(x), 1, 3e-16) << x;
        const double y = std::exp(exponents(random) * 0.9);
        EXPECT_NEAR(JsMath::Log2(y), std::log2(y), std::fabs(std::log2(y)) * 3e-16) << y;
    }
}

TEST(JsMath, WritesNumbers) {
    const std::pair<double, const char*> cases[] = {
        {0.1, "0.1"},
        {1e21, "1e+21"},
        {1e20, "100000000000000000000"},
        {1e-7, "1e-7"},
        {0.000001, "0.000001"},
        {-0.0000012, "-0.0000012"},
        {123e-20, "1.23e-18"},
        {0x1p53, "9007199254740992"},
        {-0.0, "0"},
        {0.3 * 3, "0.89999999999999991"},
        {1 - 0x1p-53, "0.99999999999999989"},
        {5e-324, "4.94065645841247e-324"},
        {1234.5678, "1234.5678"},
        {1.7976931348623157e308, "1.7976931348623157e+308"},
        {NaN, "NaN"},
        {-Infinity, "-Infinity"},
    };
    for (const auto& [value, text] : cases) EXPECT_EQ(JsMath::NumberToString(value), text);
}

TEST(JsMath, EveryFiniteNumberReadsBack) {
    std::mt19937_64 random(11);
    for (int i = 0; i < 50000; ++i) {
        double value = std::bit_cast<double>(random());
        if (i % 2) value = std::ldexp(static_cast<double>(random() % 100000000), -static_cast<int>(random() % 70));
        if (i % 8 == 3) value = static_cast<double>(random() % 100000) / 1000;
        if (!std::isfinite(value) || value == 0) continue;
        const std::string text = JsMath::NumberToString(value);
        ASSERT_EQ(JsMath::StringToNumber(text), value) << text;
        // The digits are those of the 15-digit form where it reads back, else of the 17-digit one.
        char fifteen[40], seventeen[40];
        std::snprintf(fifteen, sizeof fifteen, "%.14e", value);
        std::snprintf(seventeen, sizeof seventeen, "%.16e", value);
        const char* chosen = std::strtod(fifteen, nullptr) == value ? fifteen : seventeen;
        std::string digits, expected;
        for (const char c : text.substr(0, text.find('e')))
            if (c >= '0' && c <= '9' && (c != '0' || !digits.empty())) digits += c;
        for (const char* c = chosen; *c != 'e'; ++c)
            if (*c >= '0' && *c <= '9') expected += *c;
        while (!digits.empty() && digits.back() == '0') digits.pop_back();
        while (!expected.empty() && expected.back() == '0') expected.pop_back();
        ASSERT_EQ(digits, expected) << text;
    }
}

TEST(JsMath, WritesFixedPointInBothWays) {
    const std::tuple<double, int, const char*, const char*> cases[] = {
        // value, decimals, for display, exact
        {-0.04, 1, "0.0", "-0.0"},
        {1.25, 1, "1.3", "1.3"},
        {1.005, 2, "1.01", "1.00"},
        {0.5, 0, "1", "1"},
        {2.5, 0, "3", "3"},
        {-1.5, 0, "-2", "-2"},
        {1e21, 2, "1e+21", "1e+21"},
        {0.000001, 2, "0.00", "0.00"},
        {999.999, 1, "1000.0", "1000.0"},
        {-0.0, 2, "0.00", "0.00"},
        {123456789, 2, "123456789.00", "123456789.00"},
        {1e-300, 3, "0.000", "0.000"},
        {NaN, 1, "NaN", "NaN"},
    };
    for (const auto& [value, digits, shown, exact] : cases) {
        EXPECT_EQ(JsMath::ToFixed(value, digits), shown) << value;
        EXPECT_EQ(Js::ToFixed(value, digits), exact) << value;
    }
    EXPECT_EQ(JsMath::ToLocaleStringInteger(1234567.5), "1,234,568");
    EXPECT_EQ(JsMath::ToLocaleStringInteger(-0.4), "-0");
    EXPECT_EQ(JsMath::ToLocaleStringInteger(999), "999");
    EXPECT_EQ(JsMath::ToLocaleStringInteger(-Infinity), "-∞");
}

TEST(JsMath, WritesTextThatReadsBackInFewDigits) {
    const std::pair<double, const char*> cases[] = {
        {0.1, "0.1"},
        {0.1 + 0.2, "0.30000000000000004"},
        {100000000000000, "100000000000000"},
        {1e15, "1E+15"},
        {-1e21, "-1E+21"},
        {0.0001, "0.0001"},
        {0.00000015, "1.5E-07"},
        {1e300, "1E+300"},
        {Infinity, "Infinity"},
        {NaN, "NaN"},
    };
    for (const auto& [value, text] : cases) EXPECT_EQ(Js::Fmt(value), text);
}

TEST(JsMath, ReadsNumbersFromText) {
    const std::pair<const char*, double> cases[] = {
        {" 12 ", 12},
        {".5", 0.5},
        {"5.", 5},
        {"1e3", 1000},
        {"0x1F", 31},
        {"0x", NaN},
        {"1e", NaN},
        {"1_000", NaN},
        {"0b1", NaN},
        {"1e400", NaN},
        {"-0", 0.0},
        {"", 0},
        {"+7", 7},
        {"+-7", NaN},
        {"--7", NaN},
        {"inf", NaN},
        {"nan", NaN},
        {"Infinity", Infinity},
        {"-Infinity", -Infinity},
        {".", NaN},
        {"1e-400", 0},
        {"-1e-400", 0.0},
        {"\xC2\x85 3\xE3\x80\x80", 3},
        {"\xEF\xBB\xBF"
         "3",
         NaN},
        {"0.0001e400", NaN},
        {"1000e-99999999999999999999", 0},
        {"0e99999", 0},
    };
    for (const auto& [text, value] : cases) {
        SCOPED_TRACE(text);
        ExpectSame(JsMath::StringToNumber(text), value);
    }
}
