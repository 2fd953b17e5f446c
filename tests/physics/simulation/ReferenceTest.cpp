#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "physics/simulation/Scenario.h"
#include "physics/values/JsonText.h"

namespace Torvane::Physics {
namespace {

/// Where two values first differ, or an empty text. Numbers agree within 1e-8, relative above 1 in size.
std::string FirstDifference(const JsonValue& actual, const JsonValue& expected, const std::string& path) {
    const auto differ = [&] { return path + ": " + actual.ToString() + " instead of " + expected.ToString(); };
    if (actual.IsMissing() || expected.IsMissing() || actual.Kind() != expected.Kind()) return differ();
    if (expected.IsNumber()) {
        const double wanted = expected.Number();
        return std::abs(actual.Number() - wanted) <= 1e-8 * std::max(1.0, std::abs(wanted)) ? "" : differ();
    }
    if (expected.IsArray()) {
        if (actual.Count() != expected.Count()) return differ();
        for (std::size_t i = 0; i < expected.Count(); ++i)
            if (auto found = FirstDifference(actual[i], expected[i], path + "[" + std::to_string(i) + "]"); !found.empty())
                return found;
        return "";
    }
    if (expected.IsObject()) {
        for (const auto& [key, value] : expected.Properties())
            if (auto found = FirstDifference(actual[key], value, path + "." + key.Str()); !found.empty()) return found;
        for (const Text& key : actual.Keys())
            if (!expected.Has(key)) return path + "." + key.Str() + ": not expected";
        return "";
    }
    return actual.IsSame(expected) ? "" : differ();
}

class Reference : public testing::TestWithParam<const char*> {};

/// Whole runs against answers that were computed independently.
TEST_P(Reference, Agrees) {
    const std::string path = std::string(TORVANE_TESTS "/physics/simulation/reference/") + GetParam();
    std::ifstream scenario(path + ".json");
    std::ifstream answers(path + ".expected.jsonl");
    ASSERT_TRUE(scenario && answers) << path;
    const std::string text((std::istreambuf_iterator<char>(scenario)), {});

    std::vector<std::string> differences;
    std::string line;
    PlayScenario(JsonReader::Parse(text, true), [&](const JsonValue& actual) {
        if (!std::getline(answers, line)) line = "{}";
        const JsonValue expected = JsonReader::Parse(line, false);
        if (const std::string found = FirstDifference(actual, expected, "at " + actual["at"].ToString()); !found.empty())
            differences.push_back(found);
    });
    // What follows the first difference follows from it.
    EXPECT_TRUE(differences.empty()) << differences.front().substr(0, 2000);
    EXPECT_FALSE(std::getline(answers, line)) << "the run ended before " << line.substr(0, 200);
}

INSTANTIATE_TEST_SUITE_P(Runs, Reference,
                         testing::Values("start-and-stop", "neutral-revs", "manual-gears", "automatic-gears", "launch-and-brakes",
                                         "rotary-wear", "diesel-runs-dry", "thirty-two-cylinders", "knocking-conversion",
                                         "circuit", "drift-and-drag", "restored-with-faults"),
                         [](const auto& info) {
                             std::string name = info.param;
                             std::erase(name, '-');
                             return name;
                         });

}  // namespace
}  // namespace Torvane::Physics
