#include <gtest/gtest.h>

#include <random>

#include "physics/values/Js.h"
#include "physics/values/JsonText.h"
#include "ui/session/SessionFixture.h"

using namespace Torvane;
using namespace Torvane::UI;
namespace Js = Physics::Js;

namespace {

std::string Names(const TuneStorage& storage) {
    std::string names;
    for (const JsonValue& preset : storage.Presets()) names += Js::ToStr(preset["name"]).Str() + "|";
    return names;
}

TEST(TuneSaves, ComparesTheTuneBeforeAndAfter) {
    const TempStorage files;
    SessionFixture f;
    const double stroke = f.Stroke();
    f.Session.SetAbSlot("a");
    f.Session.SwapAb();
    EXPECT_EQ(f.Said.size(), 1u);
    f.Session.SetBuildValue("strokeMm", stroke - 2);
    f.Session.SetAbSlot("b");
    EXPECT_EQ(f.Session.AbStatusText(), "A/B 已就绪 · 当前 未切换");
    f.Model.State.Workspace = "engine";
    f.Session.SwapAb();
    EXPECT_EQ(f.LastSaid(), "已切换到 A（改装前）");
    EXPECT_EQ(f.Stroke(), stroke);
    EXPECT_EQ(f.Model.State.Workspace, "engine");
    f.Session.SetBuildValue("boreMm", f.Session.Build().BoreMm - 1);
    f.Session.SwapAb();
    EXPECT_EQ(f.Session.AbStatusText(), "A/B 已就绪 · 当前 B（改装后）");
    EXPECT_EQ(f.Stroke(), stroke - 2);
    f.Session.SwapAb();
    EXPECT_EQ(f.Stroke(), stroke);

    ASSERT_TRUE(f.StartEngine());
    f.Session.SetAbSlot("a");
    EXPECT_EQ(f.LastSaid(), "请先熄火后再保存 A/B 对比");
    f.Session.SwapAb();
    EXPECT_EQ(f.LastSaid(), "请先熄火后再切换 A/B");
}

TEST(TuneSaves, SavesLoadsAndDeletesByName) {
    const TempStorage files;
    double stroke = 0;
    {
        SessionFixture f;
        stroke = f.Stroke() - 2;
        f.Session.SetBuildValue("strokeMm", stroke);
        f.Session.SavePreset("  ");
        EXPECT_EQ(f.LastSaid(), "请先为这套调校命名");
        f.Session.SavePreset(" my   tune ");
        EXPECT_EQ(f.LastSaid(), "已保存“my tune”");
        f.Session.SavePreset("my tune");
        EXPECT_EQ(f.LastSaid(), "已更新“my tune”");
        f.Session.RestoreFactory();
        f.Session.Flush();
    }
    SessionFixture next;
    EXPECT_EQ(next.Stroke(), stroke + 2);
    EXPECT_FALSE(next.Session.LoadPreset("other"));
    EXPECT_TRUE(next.Session.LoadPreset("my tune"));
    EXPECT_EQ(next.Stroke(), stroke);
    ASSERT_TRUE(next.StartEngine());
    EXPECT_FALSE(next.Session.LoadPreset("my tune"));
    EXPECT_EQ(next.LastSaid(), "请先熄火，再载入发动机调校");
    next.Session.DeletePreset("my tune");
    EXPECT_EQ(Names(TuneStorage()), "");
}

TEST(TuneSaves, TheLastTuneIsBackAtTheNextLaunch) {
    const TempStorage files;
    std::string tune;
    {
        SessionFixture f;
        EXPECT_FALSE(f.Restored);
        f.Session.SelectEngine("i6");
        f.Session.SetBuildValue("strokeMm", f.Stroke() - 2);
        f.Session.SetControl("throttle", 12);
        f.Session.CommitReinforcement("block", "2");
        f.Session.Flush();
        tune = f.Tune();
        EXPECT_FALSE(TuneStorage().LastStartFailed());
    }
    SessionFixture next;
    EXPECT_TRUE(next.Restored);
    EXPECT_EQ(next.Tune(), tune);
    EXPECT_EQ(next.Bridge.Frame()->EngineType, "i6");
    EXPECT_TRUE(TuneStorage().LastStartFailed());
    next.Run(8.1);
    EXPECT_FALSE(TuneStorage().LastStartFailed());
}

TEST(TuneSaves, AfterAKilledStartTheTuneIsSetAsideAndCanBeImported) {
    const TempStorage files;
    double stroke = 0;
    {
        SessionFixture killed;
        stroke = killed.Stroke() - 2;
        killed.Session.SetBuildValue("strokeMm", stroke);
        killed.Run(1);
    }
    SessionFixture f;
    EXPECT_TRUE(f.Session.StartRecovered());
    EXPECT_EQ(f.Stroke(), stroke + 2);
    EXPECT_FALSE(f.Storage.ReadDraft());
    ASSERT_TRUE(f.Session.RecoveredDraft());
    const auto candidates = f.Storage.ImportCandidates();
    ASSERT_EQ(candidates.size(), 1u);
    EXPECT_EQ(candidates[0].Path.filename(), f.Session.RecoveredDraft()->Str());
    Text message;
    EXPECT_TRUE(f.Session.ImportBackup(Platform::Files::ReadText(candidates[0].Path), message));
    EXPECT_EQ(message, "已导入调校，原有命名存档已保留");
    EXPECT_EQ(f.Stroke(), stroke);
}

TEST(TuneSaves, ABackupComesBackWithItsSaves) {
    const TempStorage files;
    SessionFixture f;
    const double stroke = f.Stroke();
    f.Session.SetBuildValue("strokeMm", stroke - 2);
    f.Session.SavePreset("x");
    f.Session.SavePreset("y");
    const std::string backup = f.Session.BuildBackupText(), tune = f.Tune();
    f.Session.RestoreFactory();
    Text message;
    EXPECT_TRUE(f.Session.ImportBackup(backup, message));
    EXPECT_EQ(message, "已导入调校和 2 套命名存档，原有命名存档已保留");
    EXPECT_EQ(f.Tune(), tune);
    EXPECT_EQ(Names(TuneStorage()), "y|x|y（导入1）|x（导入1）|");

    ASSERT_TRUE(f.StartEngine());
    EXPECT_FALSE(f.Session.ImportBackup("no backup", message));
    EXPECT_EQ(message, "导入失败：请先熄火，再导入调校");
    f.Session.SetBuildValue("strokeMm", stroke);
    f.Drive.Stop();
    ASSERT_TRUE(f.RunUntil(20, [&] { return f.Drive.IsOff(); }));
    EXPECT_FALSE(f.Session.ImportBackup(backup, message));
    EXPECT_EQ(message, "导入失败：工坊有未应用的修改，请先应用或撤销，再导入调校");
}

/// Changes one thing somewhere in a value: takes it away, doubles it, or puts something wrong or huge there.
void Damage(const JsonValue& value, std::minstd_rand& random) {
    static const JsonValue wrong[] = {
        JsonValue::Null, true, -1, 0, 1e300, -1e-300, 4.5, "NaN", Js::Arr(), Js::Obj(), "__proto__", std::string(5000, 'x')};
    if (!value.Count()) return;
    const std::size_t at = random() % value.Count();
    const JsonValue child = value.IsObject() ? value.Values()[at] : value[at];
    if ((child.IsObject() || child.IsArray()) && child.Count() && random() % 8) return Damage(child, random);
    const JsonValue other = wrong[random() % std::size(wrong)].DeepClone();
    if (value.IsArray())
        random() % 3 ? value.SetItem(at, other) : static_cast<void>(value.Add(child.DeepClone()));
    else if (random() % 4)
        value.Set(value.Keys()[at], other);
    else
        value.Remove(value.Keys()[at]);
}

TEST(TuneSaves, ADamagedBackupIsRefusedOrLeavesAWorkingTune) {
    const TempStorage files;
    SessionFixture f;
    f.Session.SetBuildValue("strokeMm", f.Stroke() - 2);
    f.Session.SavePreset("x");
    const JsonValue whole = Physics::JsonReader::Parse(f.Session.BuildBackupText(), false);
    for (const JsonValue& tune : {whole["draft"], whole["presets"][0]})
        for (const JsonValue& perEngine : tune.Values())
            if (perEngine.Has("rotary"))
                for (const Text& id : std::vector<Text>(perEngine.Keys()))
                    if (id != "v8" && id != "rotary" && id != "cummins67") perEngine.Remove(id);
    const std::string text = whole.ToString();

    std::minstd_rand random(7);
    int refused = 0, taken = 0;
    for (int i = 0; i < 1000; ++i) {
        std::string damaged;
        if (i % 2) {
            const JsonValue copy = whole.DeepClone();
            for (int n = random() % 4; n >= 0; --n) Damage(copy, random);
            damaged = copy.ToString();
        } else {
            damaged = text;
            const std::size_t at = random() % text.size(), count = random() % 40;
            switch (random() % 4) {
                case 0: damaged.resize(at); break;
                case 1: damaged.erase(at, count); break;
                case 2: damaged.insert(at, text, random() % text.size(), count); break;
                default: damaged[at] = static_cast<char>(random());
            }
        }
        const int version = f.Session.Version();
        const std::size_t saves = f.Storage.Presets().size();
        Text message;
        if (f.Session.ImportBackup(damaged, message)) {
            ++taken;
            // Whatever was taken over can be simulated and saved.
            ASSERT_TRUE(f.Bridge.SimulationConfiguration().IsObject());
            ASSERT_TRUE(TuneStorage::ValidTune(f.Storage.ReadDraft()));
            f.Session.DeletePreset("x（导入1）");
        } else {
            ++refused;
            ASSERT_EQ(message, "导入失败：这不是可读取的Torvane调校备份");
            ASSERT_EQ(f.Session.Version(), version);
            ASSERT_EQ(f.Storage.Presets().size(), saves);
        }
    }
    EXPECT_GT(refused, 100);
    EXPECT_GT(taken, 100);
}

}  // namespace
