#include "ui/drive/ChallengeCard.h"

#include <algorithm>
#include <cmath>

#include "physics/values/Js.h"
#include "physics/values/JsMath.h"
#include "runtime/SimulationBridge.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "ui/kit/NumberText.h"
#include "ui/kit/StatBox.h"
#include "ui/session/DriveController.h"

namespace Torvane::UI {

using Physics::Js::ToFixed;

namespace {

TextCache countdown(
    [](std::int64_t tenths) { return Text("倒计时 " + ToFixed(static_cast<double>(tenths) / 10, 1) + "s · 别抢跑！"); }, 4096);

PressButton& SmallButton(const Text& text, std::string_view variant, std::string_view classes, Element& parent) {
    return parent.Make<PressButton>(text, variant, "btn--small " + std::string(classes));
}

}  // namespace

ChallengeCard::ChallengeCard(DriveController& controller) : Element("card challenge-card"), _controller(controller) {
    SmallButton("重置本轮记录", "ghost", "", Ui::CardHead("成绩与直线加速赛", *this)).Clicked.Add([&controller] {
        controller.ResetChallenge();
    });
    BuildRecords();
    BuildDragRace();
    BuildFaultGame();
}

void ChallengeCard::BuildRecords() {
    Element& grid = Ui::Box("stat-grid", *this);
    const auto stat = [&](const Text& title, const Text& unit) { return &grid.Make<StatBox>(title).AddNumber(unit); };
    _times = {stat("0–100 km/h", " s"), stat("0–200 km/h", " s"), stat("0–300 km/h", " s")};
    _topSpeed = stat("最高车速", " km/h");
    _peakPower = stat("峰值功率", " PS");
    _highLoad = stat("高负荷", " s");
}

void ChallengeCard::BuildDragRace() {
    Element& head = Ui::Box("drag__head", Ui::Box("drag", *this));
    _dragStatus = &Ui::Text({}, "drag__status", head);
    _dragEnd = &SmallButton("结束", "ghost", "drag__end", head);
    _dragEnd->Clicked.Add([this] { _controller.EndDragRace(); });
    _dragButton = &SmallButton("开始直线加速赛", "primary", "drag__button", head);
    _dragButton->Clicked.Add(
        [this] { _controller.DragRaceFinished() ? _controller.RestartDragRace() : _controller.ToggleDragRace(); });
    Ui::Show(*_dragEnd, false);
}

void ChallengeCard::BuildFaultGame() {
    Element& fault = Ui::Box("fault", *this);
    Element& head = Ui::Box("drag__head", fault);
    Element& titles = Ui::Box("fault__titles", head);
    Ui::Text("随机故障诊断", "fault__title", titles);
    _faultStatus = &Ui::Text({}, "drag__status", titles);
    _faultButton = &SmallButton("随机故障挑战", "secondary", "fault__button", head);
    _faultButton->Clicked.Add([this] { _controller.StartFaultChallenge(); });
    _faultOptions = &Ui::Box("fault__options", fault);
    const Physics::JsonValue definitions = _controller.Model.Catalog.FaultDefinitions();
    if (!definitions.IsArray()) return;
    for (const Physics::JsonValue& definition : definitions.Items()) {
        const Text id = definition["id"].String();
        PressButton& option = SmallButton(definition["label"].String(), "secondary", "fault__option", *_faultOptions);
        option.Clicked.Add([this, id] { _controller.DiagnoseFault(id); });
        _faultChoices.push_back({id, &option});
    }
}

void ChallengeCard::Refresh() {
    RefreshFaultGame();
    const Runtime::SimFrame* frame = _controller.Frame();
    if (!frame || !frame->HasState) return;
    RefreshRecords(*frame);
    RefreshDragRace(*frame);
}

void ChallengeCard::RefreshRecords(const Runtime::SimFrame& frame) {
    const auto& records = frame.ChallengeState;
    const std::optional<double> times[] = {records.Times.Time100, records.Times.Time200, records.Times.Time300};
    for (std::size_t i = 0; i < _times.size(); i++) {
        if (times[i])
            _times[i]->SetValue(*times[i], 2);
        else
            _times[i]->SetDash();
    }
    _topSpeed->SetValue(records.MaxSpeedKph, 1);
    _peakPower->SetValue(records.PeakPowerPs);
    _highLoad->SetValue(records.HighLoadSeconds, 1);
}

void ChallengeCard::RefreshDragRace(const Runtime::SimFrame& frame) {
    const bool active = frame.DragRace.Active, finished = _controller.DragRaceFinished();
    _dragStatus->SetText(DragStatus(frame));
    _dragButton->SetText(finished ? Text("再来一次") : active ? Text("取消加速赛") : Text("开始直线加速赛"));
    Ui::Show(*_dragEnd, finished);
    SetClass("is-racing", active && frame.DragRace.StageKind == Runtime::DragRaceStage::Run);
}

Text ChallengeCard::DragStatus(const Runtime::SimFrame& frame) {
    const Runtime::DragRaceFrame& race = frame.DragRace;
    if (!race.Active) return "直线加速赛：启动发动机后开始，在 3D 直道上和 AI 并排跑 400 米。";
    switch (race.StageKind) {
        case Runtime::DragRaceStage::Countdown:
            return countdown.Get(std::llround(race.CountdownLeft(frame.FixedPhysics.SimTime) * 10));
        case Runtime::DragRaceStage::Run: return "400m 进行中 · 保持全油门，适时升挡";
        case Runtime::DragRaceStage::Finished:
            return FinishText({race.Time, race.Reaction, race.AiTime, race.Won.value_or(false)});
        default: return "直线加速赛";
    }
}

const Text& ChallengeCard::FinishText(const Finish& finish) {
    if (_finish == finish) return _finishText;
    _finish = finish;
    const auto seconds = [](const std::optional<double>& value) { return ToFixed(value.value_or(0), 2) + "s"; };
    if (finish.Time)
        _finishText = "成绩 " + seconds(finish.Time) + "（反应 " + seconds(finish.Reaction) + "）· AI " + seconds(finish.AiTime) +
                      " · " + (finish.Won ? "你赢了！" : "AI 赢了");
    else
        _finishText = "抢跑 · 本局无效";
    return _finishText;
}

void ChallengeCard::RefreshFaultGame() {
    const Tuning::FaultChallenge& state = _controller.Model.State.FaultChallenge;
    if (_game && _game->Active == state.Active && _game->Solved == state.Solved && _game->Attempts == state.Attempts &&
        _game->Fault == state.Fault)
        return;
    _game = {state.Active, state.Solved, state.Attempts, state.Fault};

    Ui::Show(*_faultOptions, state.Active);
    _faultButton->SetText(state.Active ? Text("挑战进行中…") : Text("随机故障挑战"));
    _faultButton->SetInteractable(!state.Active);
    if (!state.Active) {
        _faultStatus->SetText(state.Solved ? Text("上一轮已解决，可再次点击“随机故障挑战”开始新的一局。")
                                           : Text("随机注入一个隐藏故障（发动机运行时），试驾后从下面选择故障原因。"));
        return;
    }
    const std::vector<Text> possible = _controller.Bridge.AppFaultPool();
    for (const Choice& choice : _faultChoices)
        Ui::Show(*choice.Button, possible.empty() || std::ranges::find(possible, choice.Id) != possible.end());
    _faultStatus->SetText("症状：" + _controller.FaultSymptom(state.Fault.value_or(Text())).Str() + " · 请选择故障原因（已试 " +
                          Physics::JsMath::NumberToString(state.Attempts) + " 次）");
}

}  // namespace Torvane::UI
