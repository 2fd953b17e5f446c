#include "ui/session/SafeAdvice.h"

#include <gtest/gtest.h>

#include "ui/kit/TuningText.h"
#include "ui/session/DriveFixture.h"

using namespace Torvane;
using namespace Torvane::UI;
using Tuning::TuningModel;
namespace Js = Physics::Js;

TEST(SafeAdvice, MakesAnyEngineSafeAtOnePressAndLeavesItItsCharger) {
    DriveFixture f;
    const auto issues = [&] {
        return TuningText::ApplicableRisk(f.Bridge.EvaluateStartRisk(), f.Model, f.Model.State.EngineType)["issues"];
    };
    for (const Text& id : f.Model.Catalog.EngineIds) {
        f.Bridge.ApplyTuning([&](TuningModel& model) {
            model.SelectEngine(id);
            model.ApplyEngineBuildPatch(Js::Obj().Set("induction", "turbo").Set("boostBar", 3));
        });
        if (issues().Count() == 0) continue;
        const JsonValue advice = SafeAdvice(f.Bridge);
        ASSERT_TRUE(advice) << id.View();
        EXPECT_TRUE(f.Drive.ApplySafeRecommendations(Js::Obj().Set("issues", Js::Arr().Add(advice)))) << id.View();
        EXPECT_EQ(issues().Count(), 0u) << id.View();
        EXPECT_EQ(f.Model.CurrentEngineBuild().Induction, "turbo") << id.View();
        EXPECT_GE(f.Model.CurrentEngineBuild().TurboCount, 1) << id.View();
        EXPECT_GE(f.Model.CurrentEngineBuild().BoostBar, 0.1) << id.View();
    }
}

TEST(SafeAdvice, IsForAnEngineThatIsOff) {
    DriveFixture f;
    ASSERT_TRUE(f.StartEngine());
    EXPECT_FALSE(SafeAdvice(f.Bridge));
}
