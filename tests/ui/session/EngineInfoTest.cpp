#include "ui/session/EngineInfo.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tuning/TestTune.h"

using namespace Torvane;
using namespace Torvane::UI;

TEST(EngineInfo, SumsUpEngineAndVehicle) {
    Tuning::TuningModel model = Tuning::DefaultTune("tractor1");
    EngineInfo info;
    info.Refresh(model, 1, 1, 0);
    EXPECT_EQ(info.ForwardGears, 4);
    EXPECT_EQ(info.Body, TrackVehicleKind::Tractor);
    EXPECT_TRUE(std::isinf(info.SpeedLimiterKph));

    model.SelectEngine("rotary");
    EXPECT_TRUE(info.NeedsRefresh(model, 1, 1, 0));
    info.Refresh(model, 1, 1, 0);
    EXPECT_EQ(info.ConfigText, "2 转子 · 转子");
    EXPECT_EQ(info.SourceText, "原有模拟配置");

    model.SelectEngine("w16");
    model.CurrentTransmission().Data.Set("speedLimiterKph", 180);
    info.Refresh(model, 1, 1, 0);
    EXPECT_EQ(info.ConfigText, "16 缸 · W 型");
    EXPECT_EQ(info.SpeedLimiterKph, 180);
    EXPECT_GT(info.MaxBoostBar, 0.5);
    EXPECT_EQ(info.ForwardGears, 7);
    EXPECT_EQ(info.Ratios[0], 0);
    EXPECT_GT(info.Ratios[1], info.Ratios[7]);
    EXPECT_TRUE(info.TransmissionText.View().starts_with("7 个前进挡 · 终传比 "));
}

TEST(EngineInfo, FollowsChangesOnly) {
    const Tuning::TuningModel model = Tuning::DefaultTune();
    EngineInfo info;
    EXPECT_TRUE(info.NeedsRefresh(model, 7000, 800, 0));
    info.Refresh(model, 7000, 800, 0);
    EXPECT_FALSE(info.NeedsRefresh(model, 7000, 800, 0));
    EXPECT_TRUE(info.NeedsRefresh(model, 7100, 800, 0));
    EXPECT_TRUE(info.NeedsRefresh(model, 7000, 850, 0));
    EXPECT_TRUE(info.NeedsRefresh(model, 7000, 800, 1));
    // Before there is a frame.
    info.Refresh(model, Physics::JsMath::NaN, Physics::JsMath::NaN, 0);
    EXPECT_TRUE(info.NeedsRefresh(model, Physics::JsMath::NaN, Physics::JsMath::NaN, 0));
}

TEST(RaceBodies, SuitTheEngine) {
    const Tuning::TuningModel model = Tuning::DefaultTune();
    const std::pair<const char*, TrackVehicleKind> cases[] = {{"", TrackVehicleKind::Car},
                                                              {"v8", TrackVehicleKind::Car},
                                                              {"ninjaH2", TrackVehicleKind::Bike},
                                                              {"catalog-bmw-r1300gs-2023", TrackVehicleKind::Bike},
                                                              {"tractor1", TrackVehicleKind::Tractor},
                                                              {"duramax66", TrackVehicleKind::Pickup},
                                                              {"catalog-toyota-hilux-2gd-2021", TrackVehicleKind::Pickup}};
    for (const auto& [engine, kind] : cases) EXPECT_EQ(RaceBodies::ForEngine(model, engine), kind) << engine;
}

TEST(RaceBodies, AreChosenByTheirIds) {
    EXPECT_EQ(RaceBodies::Kind("auto", TrackVehicleKind::Truck), TrackVehicleKind::Truck);
    EXPECT_EQ(RaceBodies::Kind("hovercraft", TrackVehicleKind::Pickup), TrackVehicleKind::Pickup);
    EXPECT_EQ(RaceBodies::Label("auto"), "自动");
    EXPECT_EQ(RaceBodies::Label(static_cast<TrackVehicleKind>(7)), "跑车");
    for (const Text& id : RaceBodies::Ids) {
        if (id == "auto") continue;
        const TrackVehicleKind kind = RaceBodies::Kind(id, static_cast<TrackVehicleKind>(7));
        EXPECT_EQ(RaceBodies::Label(kind), RaceBodies::Label(id)) << id.View();
    }
}
