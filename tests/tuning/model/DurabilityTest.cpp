#include <gtest/gtest.h>

#include "physics/values/JsMath.h"
#include "tuning/TestTune.h"

using namespace Torvane;
using namespace Torvane::Tuning;

TEST(Durability, ReinforcementIsCheckedBeforeItCounts) {
    TuningModel model = DefaultTune();
    EXPECT_FALSE(model.CommitReinforcementValue("block", 4));
    EXPECT_EQ(model.ReinforcementScales().PressureLimitScale, 2);
    for (const double wrong : {0.0, -1.0, Physics::JsMath::NaN, Physics::JsMath::Infinity})
        EXPECT_EQ(model.CommitReinforcementValue("block", wrong), Text("强化倍率必须是有限正数"));
    EXPECT_EQ(model.CommitReinforcementValue("block", 2e9), Text("数值太大：最多 10 亿"));
    EXPECT_FALSE(model.CommitReinforcementValue("crankshaft", 1e-200));
    EXPECT_EQ(model.CommitReinforcementValue("valvetrain", 1e-200), Text("强化倍率使派生承受极限超过稳定计算范围"));
    EXPECT_EQ(model.CurrentReinforcement().Block, 4);
    EXPECT_EQ(model.CurrentReinforcement().Valvetrain, 1);
}

TEST(Durability, NewPartsAndRepairsHealTheEngine) {
    TuningModel model = DefaultTune();
    model.CurrentDamage().OutputFactor = 0.5;
    model.ApplyComponentMaterial("piston", "oem");
    EXPECT_EQ(model.CurrentDamage().OutputFactor, 0.5);
    model.ApplyComponentMaterial("piston", "forged");
    EXPECT_EQ(model.CurrentDamage().OutputFactor, 1);
    model.ApplyComponentMaterial("piston", "wood");
    EXPECT_EQ(model.CurrentComponentMaterials().Piston, "oem");

    model.CurrentDamage().ThermalDebt = 2;
    model.State.EngineTemperatureC = 120;
    EXPECT_TRUE(model.SetInvinciblePackage(true, false));
    EXPECT_EQ(model.CurrentDamage().ThermalDebt, 2);
    EXPECT_TRUE(model.SetInvinciblePackage(true, true));
    EXPECT_EQ(model.CurrentDamage().ThermalDebt, 0);
    EXPECT_EQ(model.State.EngineTemperatureC, 92);
}

TEST(Durability, AFaultIsFoundByItsName) {
    TuningModel model = DefaultTune();
    const double healthy = Js::Num(model.CalculateEngineOutput(5000, 1), "torqueNm");
    EXPECT_EQ(ErrorOf([&] { model.StartFaultChallenge("rust"); }), "unknown fault rust");
    model.StartFaultChallenge("clutch-slip");
    EXPECT_DOUBLE_EQ(Js::Num(model.CalculateEngineOutput(5000, 1), "torqueNm"), 0.68 * healthy);
    model.StartFaultChallenge("misfire");
    EXPECT_EQ(model.LastStatus, Text("当前已有一个故障挑战在进行中"));
    model.DiagnoseFault("misfire");
    model.DiagnoseFault("turbo-leak");
    EXPECT_TRUE(model.State.FaultChallenge.Active);
    model.DiagnoseFault("clutch-slip");
    EXPECT_TRUE(model.State.FaultChallenge.Solved);
    EXPECT_FALSE(model.State.FaultChallenge.Active);
    EXPECT_EQ(model.State.FaultChallenge.Attempts, 2);
}
