#include <stdexcept>

#include "platform/system/Log.h"
#include "ui/session/TuneSession.h"

// Whole tunes: the last one at launch, the two slots of a comparison, named saves and imports.
namespace Torvane::UI {

using Platform::Log;
using Tuning::TuningModel;
using Source = TuningModel::SnapshotSource;

namespace {

/// Takes a tune over as a whole or not at all. Loading one never starts a challenge.
bool Replace(TuningModel& model, const JsonValue& snapshot, Source source) {
    const JsonValue previous = model.CaptureTune(model.State.Name), copy = snapshot.DeepClone();
    try {
        copy.Set("challengeMode", "free");
        return model.ApplyTuneSnapshot(copy, source);
    } catch (const std::exception& fault) {
        Log::Warning(std::string("TuneSession: tune refused: ") + fault.what());
        model.ApplyTuneSnapshot(previous, Source::SameRun);
        return false;
    }
}

constexpr char DraftPending[] = "工坊有未应用的修改，请先应用或撤销。";

}  // namespace

bool TuneSession::ApplySnapshot(const JsonValue& snapshot, Source source) {
    bool applied = false;
    Bridge().ApplyTuning([&](TuningModel& model) {
        // Loading a tune never changes the page.
        const Text workspace = model.State.Workspace;
        applied = Replace(model, snapshot, source);
        model.State.Workspace = workspace;
    });
    if (!applied) return false;
    Bridge().ResetAfterfireState(true);
    Bridge().ResetThrottleModel();
    Bridge().ResetDrivetrain(0);
    Bridge().ResetCylinderPhysics();
    Changed(Effect::All);
    return true;
}

void TuneSession::SetAbSlot(std::string_view slot) {
    if (!Controller.IsOff()) return Say("请先熄火后再保存 A/B 对比");
    const bool a = slot == "a";
    const std::string name = a ? "A" : "B";
    (a ? _abA : _abB) = Model().CaptureTune(name);
    _abActive.reset();
    ++_version;
    Say("已保存 " + name + "：" + EngineName().Str());
}

void TuneSession::SwapAb() {
    if (!_abA || !_abB) return;
    if (!Controller.IsOff()) return Say("请先熄火后再切换 A/B");
    if (HasDraft()) return Say(DraftPending);
    const bool toA = _abActive != Text("a");
    if (!ApplySnapshot(toA ? _abA : _abB, Source::SameRun)) return Say("A/B 切换失败：调校数据无效");
    _abActive = toA ? "a" : "b";
    ++_version;
    Say(toA ? Text("已切换到 A（改装前）") : Text("已切换到 B（改装后）"));
}

Text TuneSession::AbStatusText() const {
    if (!_abA && !_abB) return "先保存当前调校为 A，改装后再保存为 B";
    if (!_abB) return "已保存 A · 改装后再点“设为 B”";
    if (!_abA) return "已保存 B · 可再点“设为 A”";
    if (!_abActive) return "A/B 已就绪 · 当前 未切换";
    return *_abActive == "a" ? Text("A/B 已就绪 · 当前 A（改装前）") : Text("A/B 已就绪 · 当前 B（改装后）");
}

void TuneSession::SavePreset(std::string_view rawName) {
    const Text name = TuningModel::PresetName(rawName);
    if (name.Empty()) return Say("请先为这套调校命名");
    bool updated = false;
    const bool written = Storage.UpsertPreset(Model().CaptureTune(name), updated);
    SaveDraftNow();
    ++_version;
    Say((written && updated ? "已更新“" : "已保存“") + name.Str() + (written ? "”" : "”（仅本次运行）"));
}

bool TuneSession::LoadPreset(std::string_view name) {
    const auto refuse = [this](const Text& reason) {
        Say(reason);
        return false;
    };
    if (!Controller.IsOff()) return refuse("请先熄火，再载入发动机调校");
    if (HasDraft()) return refuse(DraftPending);
    const JsonValue snapshot = Storage.FindPreset(name);
    if (!snapshot) return refuse("请先选择一套已保存的调校");
    if (!ApplySnapshot(snapshot, Source::Stored)) return refuse("调校参数未通过校验");
    SaveDraftNow();
    Say("已载入“" + std::string(name) + "”");
    return true;
}

void TuneSession::DeletePreset(std::string_view name) {
    const std::string deleted(name);
    const bool written = Storage.DeletePreset(deleted);
    ++_version;
    Say("已删除“" + deleted + (written ? "”" : "”（仅本次运行）"));
}

std::string TuneSession::BuildBackupText() const {
    return TuneStorage::ToText(Storage.BuildBackup(Model().CaptureTune(Model().State.Name)));
}

bool TuneSession::ImportBackup(std::string_view text, Text& message) {
    bool imported = false;
    try {
        if (!Controller.IsOff()) throw std::runtime_error("请先熄火，再导入调校");
        if (HasDraft()) throw std::runtime_error("工坊有未应用的修改，请先应用或撤销，再导入调校");
        const TuneStorage::Backup backup = TuneStorage::ParseBackup(text);
        if (!ApplySnapshot(backup.Draft, Source::Stored)) throw std::runtime_error("调校参数未通过校验");
        imported = true;
        const int saves = Storage.MergeImported(backup.Presets);
        const bool saved = Storage.SavePresets(), drafted = SaveDraftNow();
        ++_version;
        if (saved && drafted)
            message = "已导入调校" + (saves > 0 ? "和 " + std::to_string(saves) + " 套命名存档" : std::string()) +
                      "，原有命名存档已保留";
        else
            message = "已载入参数，但保存失败，请导出备份";
    } catch (const std::exception& fault) {
        message = std::string("导入失败：") + fault.what();
    }
    Say(message);
    return imported;
}

bool TuneSession::RestoreDraftBeforeStart() {
    const bool remember = !TuneStorage::SkipRestore;
    if (remember) {
        if (Storage.LastStartFailed()) {
            _startRecovered = true;
            _recoveredDraft = Storage.SetDraftAside();
            Log::Warning("TuneSession: the last launch died while starting – factory settings this time, draft set aside as '" +
                         _recoveredDraft.value_or("").Str() + "'");
        }
        Storage.BeginStart();
        _startGuard = StartGuardSeconds;
    }
    bool restored = false;
    if (const JsonValue stored = _startRecovered ? JsonValue() : Storage.ReadDraft()) {
        // Not through the bridge: the first configuration will describe the restored tune.
        restored = Replace(Model(), stored, Source::Stored);
        Model().AcknowledgeChallengeMode("free");
    }
    if (remember && Storage.LifetimeEnabled()) Model().ApplyLifetimeMode("on");
    if (const auto liters = Storage.FuelCapacityLiters()) Bridge().SetFuelCapacityLiters(liters);
    if (Storage.InfiniteFuel()) Bridge().SetInfiniteFuel(true);
    return restored;
}

}  // namespace Torvane::UI
