#include "tuning/engine/Induction.h"

#include <gtest/gtest.h>

#include "physics/values/Js.h"
#include "physics/values/JsonText.h"
#include "tuning/engine/EngineBuild.h"
#include "tuning/engine/EngineRules.h"

using namespace Torvane;
using namespace Torvane::Tuning;

TEST(Induction, WhatTheFactoryDidNotFitSuitsTheEngine) {
    const EngineRules rules{.InductionModeValues = {"stock", "turbo", "supercharger"}};
    const struct {
        const char* Profile;
        const char* Mode;
        const char* Label;
        double BoostKpa;
    } cases[] = {
        {R"({"displacementL": 2})", "turbo", "1T", 115},
        {R"({"displacementL": 3.5, "layout": "v"})", "turbo", "2T", 95},
        {R"({"displacementL": 5.2, "layout": "v"})", "turbo", "2T", 78},
        {R"({"displacementL": 6.5, "layout": "v", "character": "v12"})", "turbo", "2T", 72},
        {R"({"displacementL": 8, "character": "w16"})", "turbo", "4T", 180},
        {R"({"displacementL": 1.3, "character": "rotary"})", "supercharger", "SC", 64},
        {R"({"displacementL": 2})", "steam", "NA", 0},
    };
    for (const auto& [profile, mode, label, boostKpa] : cases) {
        const JsonValue induction = InductionFor(rules, Physics::JsonReader::Parse(profile, false), nullptr, mode);
        EXPECT_EQ(induction["shortLabel"].String(), label) << profile;
        EXPECT_EQ(Js::Num(induction, "maxBoostKpa"), boostKpa) << profile;
    }
}

TEST(Induction, TurbochargersShareTheWork) {
    EngineBuild build{.Induction = "turbo", .BoostBar = 1, .TurboCount = 4, .TurboSize = 2, .TurboResponse = 1};
    EXPECT_EQ(EffectiveTurboSize(build), 1);
    const EngineRules realistic{.Switches = {.TuningRealism = true}};
    const JsonValue profile = Js::Obj().Set("openTuned", true);
    const auto boost = [&] { return Js::Num(InductionFor(realistic, profile, &build, "stock"), "maxBoostKpa"); };
    EXPECT_EQ(boost(), 100);
    build.TurboCount = 0;
    EXPECT_EQ(boost(), 0);
}
