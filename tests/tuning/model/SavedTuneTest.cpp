#include <gtest/gtest.h>

#include "physics/values/JsonText.h"
#include "tuning/TestTune.h"
#include "tuning/model/UncorrectedVehicles.h"

using namespace Torvane;
using namespace Torvane::Tuning;

namespace {

JsonValue Parse(std::string_view text) { return Physics::JsonReader::Parse(text, false); }

/// As it comes back from the disk.
JsonValue Saved(const TuningModel& model) { return Parse(model.CaptureTune("x", 0).ToString()); }

/// A tune in which something of everything was changed.
TuningModel ChangedTune() {
    TuningModel model = DefaultTune("rotary");
    model.ApplyEngineBuildPatch(Parse(R"({"cylinders": 6, "name": "三转子"})"));
    model.SelectEngine("cummins67");
    model.ApplyEngineBuildPatch(Parse(R"({"boostBar": 2.1})"));
    model.CommitReinforcementValue("block", 1.5);
    model.SelectEngine("catalog-honda-civic-ek9-b16b-1997");
    model.ApplyEngineBuildPatch(Parse(R"({"boreMm": 81.25})"));
    model.CommitVehicleValue("forwardGears", 6);
    model.CommitVehicleValue("brakeForce", 120);
    model.CommitVehicleValue("upshiftRpm", 8000);
    model.ApplyComponentMaterial("seal", "dlc");
    model.ApplyDurabilityMode("short");
    model.SetControlValue("cooling", "80");
    model.SetHeaderLayout("race");
    model.SetTransmissionMode("manual");
    return model;
}

}  // namespace

TEST(SavedTune, ComesBackWhole) {
    const TuningModel changed = ChangedTune();
    const JsonValue saved = Saved(changed);
    for (const auto source : {TuningModel::SnapshotSource::Stored, TuningModel::SnapshotSource::SameRun}) {
        TuningModel model = DefaultTune();
        ASSERT_TRUE(model.ApplyTuneSnapshot(saved, source));
        EXPECT_EQ(Saved(model).ToString(), saved.ToString());
        EXPECT_EQ(model.Configuration()["profile"].ToString(), changed.CurrentProfile().ToString());
        EXPECT_EQ(model.RequestedChallengeMode, Text("free"));
        EXPECT_FALSE(model.State.DynoCurve);
    }
    EXPECT_FALSE(DefaultTune().ApplyTuneSnapshot(Parse(R"({"values": []})")));
}

TEST(SavedTune, StoredItHoldsOnlyWhatWasEdited) {
    const TuningModel changed = ChangedTune();
    const JsonValue saved = Saved(changed);
    const JsonValue stored = changed.StoredForm(saved, TuningModel::SnapshotSource::SameRun);
    EXPECT_LT(stored.ToString().size(), 6000u);
    EXPECT_EQ(changed.StoredForm(stored, TuningModel::SnapshotSource::Stored).ToString(), stored.ToString());
    // Whatever was edited before.
    TuningModel fresh = DefaultTune(), other = DefaultTune();
    other.ApplyEngineBuildPatch(Parse(R"({"boreMm": 80})"));
    other.CommitVehicleValue("massKg", 900);
    other.CommitReinforcementValue("block", 3);
    for (TuningModel* model : {&fresh, &other}) {
        ASSERT_TRUE(model->ApplyTuneSnapshot(Parse(stored.ToString())));
        EXPECT_EQ(Saved(*model).ToString(), saved.ToString());
    }
}

TEST(SavedTune, WhatWasNeverEditedComesFromTodaysCatalogue) {
    // In which a car was corrected since.
    const JsonValue tables = Parse(ReadDataFile(TuningCatalog::TablesFile));
    tables["transmissionProfiles"]["brz"].Set("finalDrive", 3.9).Set("ratios", Js::NumArray({0, 3, 2, 1}));
    const auto today = TuningCatalog::Load(tables.ToString(), ReadDataFile(TuningCatalog::LibraryFile), TuningAppBehavior::App());

    TuningModel before = DefaultTune("brz"), after = TuningModel::CreateDefault(*today);
    before.CommitVehicleValue("massKg", 900);
    ASSERT_TRUE(after.ApplyTuneSnapshot(before.StoredForm(Saved(before), TuningModel::SnapshotSource::SameRun)));
    EXPECT_EQ(after.CurrentTransmission().MassKg(), 900);
    EXPECT_EQ(after.CurrentTransmission().FinalDrive(), 3.9);
    EXPECT_EQ(after.CurrentTransmission().Ratios().ToString(), "[0,3,2,1]");

    // Tunes once held all figures of all vehicles, and no word of edits.
    const Text id = "catalog-honda-cg125-ohv-2025";
    TuningModel model = DefaultTune(id.View());
    const std::string ratios = model.CurrentTransmission().Ratios().ToString();
    const JsonValue whole = Saved(model);
    whole["vehicleTuningByEngine"].Set(id, UncorrectedVehicle(id).Set("massKg", 150));
    ASSERT_TRUE(model.ApplyTuneSnapshot(whole));
    EXPECT_EQ(model.CurrentTransmission().MassKg(), 150);
    EXPECT_EQ(model.CurrentTransmission().Ratios().ToString(), ratios);
}

TEST(SavedTune, AVehicleThatCannotBeSimulatedIsNotTakenOver) {
    TuningModel model = DefaultTune();
    const double factory = model.CurrentTransmission().TireCircumferenceM();
    const JsonValue broken = Saved(model);
    broken["vehicleTuningByEngine"]["v8"].Set("tireCircumferenceM", 1e-300);
    EXPECT_EQ(ErrorOf([&] { model.ApplyTuneSnapshot(broken, TuningModel::SnapshotSource::Imported); }),
              "派生挡位车速或轮上功率超过 JavaScript 稳定计算范围");
    // The user's own tune comes back without it.
    ASSERT_TRUE(model.ApplyTuneSnapshot(broken));
    EXPECT_EQ(model.CurrentTransmission().TireCircumferenceM(), factory);
}

TEST(SavedTune, ADamagedPartSpoilsNoOther) {
    const JsonValue saved = Saved(ChangedTune()), damaged = saved.DeepClone();
    const Text civic = "catalog-honda-civic-ek9-b16b-1997";
    damaged["engineBuildByEngine"]["cummins67"].Set("cylinders", "x");
    damaged["reinforcementByEngine"]["cummins67"].Remove("block");
    damaged["vehicleTuningByEngine"][civic.View()].Set("ratios", Js::NumArray({0})).Set("massKg", -1).Set("brakeForce", 200);
    damaged["inductionModeByEngine"].Set("v8", "steam");
    damaged["componentMaterialsByEngine"]["v8"].Set("seal", 5);
    damaged.Set("headerLayout", "none").Set("workspace", 7).Set("acousticSettings", JsonValue::Null);

    TuningModel model = DefaultTune();
    ASSERT_TRUE(model.ApplyTuneSnapshot(damaged));
    const JsonValue restored = Saved(model), expected = saved.DeepClone(), factory = Saved(DefaultTune());
    for (const char* part :
         {"engineBuildByEngine", "engineBuildDirtyByEngine", "reinforcementByEngine", "engineTuning", "engineGeometry"})
        expected[part].Set("cummins67", factory[part]["cummins67"]);
    const JsonValue vehicle = expected["vehicleTuningByEngine"][civic.View()],
                    own = factory["vehicleTuningByEngine"][civic.View()];
    vehicle.Set("ratios", own["ratios"]).Set("massKg", own["massKg"]);
    vehicle.Remove("brakeForce");
    expected.Set("headerLayout", "stock");
    EXPECT_EQ(restored.ToString(), expected.ToString());

    // Restored one by one, the parts tell which of them are whole.
    for (const auto& [id, whole] : {std::pair("cummins67", false), std::pair("v8", true)}) {
        EXPECT_EQ(model.RestoreEngineBuildSnapshot(id, damaged["engineBuildByEngine"][id], true), whole) << id;
        EXPECT_EQ(model.RestoreReinforcementSnapshot(id, damaged["reinforcementByEngine"][id]), whole) << id;
    }
}

TEST(SavedTune, OldVersionsAreTakenOver) {
    const JsonValue old = Parse(R"({"version": 15, "engineType": "f20c", "values": {"redline": 8500, "cooling": 70},
        "engineTuning": {"f20c": {"idle": 900, "redline": 99999}, "k20a": {"idle": 1000, "redline": 7500}},
        "engineGeometry": {"k20a": {"bore": 87, "stroke": 86}},
        "automaticTransmission": {"mode": "auto", "upshiftRpm": 8000, "downshiftRpm": null}})");
    TuningModel model = DefaultTune();
    ASSERT_TRUE(model.ApplyTuneSnapshot(old));
    EXPECT_EQ(model.CurrentTransmission().ShiftSpeeds().UpshiftRpm, 8000);
    EXPECT_FALSE(model.State.VehicleTuningByEngine.At("k20a").ShiftSpeeds().UpshiftRpm);
    EXPECT_EQ(model.State.EngineType, "f20c");
    EXPECT_EQ(model.CurrentEngineBuild().RedlineRpm, 8500);
    EXPECT_EQ(model.CurrentEngineBuild().IdleRpm, 900);
    EXPECT_TRUE(model.State.EngineBuildDirtyByEngine.At("f20c"));
    EXPECT_EQ(model.State.EngineTuning.At("k20a").Redline, 7500);
    EXPECT_EQ(model.State.EngineGeometry.At("k20a").Bore, 87);
    EXPECT_FALSE(model.State.EngineBuildDirtyByEngine.At("k20a"));

    EngineBuild build = model.Catalog.FactoryEngineBuilds.At("custom");
    build.Cylinders = 12;
    const JsonValue custom = old.DeepClone().Set("engineType", "custom").Set("customEngineBuild", build.ToJson());
    ASSERT_TRUE(model.ApplyTuneSnapshot(custom));
    EXPECT_EQ(model.CurrentEngineBuild().Cylinders, 12);
    EXPECT_EQ(model.CurrentEngineBuild().RedlineRpm, build.RedlineRpm);
    EXPECT_EQ(model.Range("cooling")->Number(), 70);
}

TEST(SavedTune, CorrectedStockValuesFollowWhereTheUserChangedNothing) {
    using Source = TuningModel::SnapshotSource;
    // The file's rotary stroke of 80 mm was corrected since.
    const double corrected = DeliveredCatalog().FactoryEngineBuilds.At("rotary").StrokeMm;
    struct Case {
        bool Edited;
        /// When the tune got the form that tells edits; before that nobody knows where the 80 mm are from.
        std::optional<Source> Stored;
        Source Read;
        double Stroke;
    };
    const Case cases[] = {{false, {}, Source::Stored, corrected},
                          {true, {}, Source::Stored, corrected},
                          {true, {}, Source::SameRun, 80},
                          {true, Source::SameRun, Source::Stored, 80},
                          {true, Source::SameRun, Source::Imported, 80},
                          {true, Source::Stored, Source::Stored, corrected}};
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases);
        TuningModel model = DefaultTune("rotary");
        JsonValue saved = Saved(model);
        saved["engineBuildByEngine"]["rotary"].Set("strokeMm", 80);
        saved["engineBuildDirtyByEngine"].Set("rotary", c.Edited);
        if (c.Stored) saved = model.StoredForm(saved, *c.Stored);
        model.ApplyTuneSnapshot(saved, c.Read);
        EXPECT_EQ(model.CurrentEngineBuild().StrokeMm, c.Stroke);
    }
}

TEST(SavedTune, AnOpenedEngineKeepsItsPowerWhereItsFactorysBoostWasCorrected) {
    TuningModel model = DefaultTune("catalog-dodge-hellcat-2018");
    model.ApplyEngineBuildPatch(Parse(R"({"rodRatio": 1.8})"));
    const double power = model.BuildDynoCurve().PeakPower.PowerPs;
    const JsonValue whole = Saved(model);
    whole["engineBuildByEngine"]["catalog-dodge-hellcat-2018"].Set("boostBar", 0.4962391219659461);
    // Both forms of a stored tune
    for (const JsonValue& tune : {whole, model.StoredForm(whole, TuningModel::SnapshotSource::SameRun)}) {
        ASSERT_TRUE(model.ApplyTuneSnapshot(tune));
        EXPECT_EQ(model.BuildDynoCurve().PeakPower.PowerPs, power);
    }
}
