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

/// Whole runs against their answers. All are compared by the same rules, but the answers are of two kinds:
///
/// reference/ was computed independently of this program and tells what is right. The program never records it.
///
/// recorded/ is what the program itself once answered and tells only that something has changed. If the change is meant,
/// record these runs anew, look at what differs, and commit both together:
///     for run in tests/physics/simulation/recorded/*.json; do build/replay $run > ${run%.json}.expected.jsonl; done
class Runs : public testing::TestWithParam<const char*> {};

TEST_P(Runs, Agree) {
    const std::string path = std::string(TORVANE_TESTS "/physics/simulation/") + GetParam();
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

std::string NameOf(const testing::TestParamInfo<const char*>& info) {
    std::string name = info.param;
    name.erase(0, name.find('/') + 1);
    std::erase(name, '-');
    return name;
}

INSTANTIATE_TEST_SUITE_P(Reference, Runs,
                         testing::Values("reference/start-and-stop", "reference/neutral-revs", "reference/manual-gears",
                                         "reference/automatic-gears", "reference/launch-and-brakes", "reference/rotary-wear",
                                         "reference/diesel-runs-dry", "reference/thirty-two-cylinders",
                                         "reference/knocking-conversion", "reference/circuit", "reference/drift-and-drag",
                                         "reference/restored-with-faults"),
                         NameOf);

INSTANTIATE_TEST_SUITE_P(Recorded, Runs,
                         testing::Values("recorded/every-character",             // one engine as each kind in turn
                                         "recorded/gearbox-breaks",              // under load and at shifts
                                         "recorded/launch-and-lost-race",        // and a false start
                                         "recorded/off-the-track",               // dirt, gravel, walls, reverse, the wrong way
                                         "recorded/scored-drifts",               // and what ends them without points
                                         "recorded/reconfigured-while-running",  // other parts, and faults
                                         "recorded/workshop",                    // what is refused, serviced and repaired
                                         "recorded/base-model-manual",           // without any finer model
                                         "recorded/base-model-turbo-circuit"),
                         NameOf);

}  // namespace
}  // namespace Torvane::Physics
