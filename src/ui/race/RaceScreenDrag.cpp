#include <algorithm>
#include <cmath>

#include "physics/values/Js.h"
#include "ui/kit/NumberText.h"
#include "ui/kit/UiSettings.h"
#include "ui/race/RaceScreen.h"
#include "visuals/track/DragStripPlan.h"

// What the race screen does on the drag strip.
namespace Torvane::UI {

using Runtime::DragOpponentKind;
using Runtime::DragRaceStage;
using Visuals::DragStripPlan::LaneOffset;

namespace {

constexpr double CountdownSeconds = 3;
/// "GO！" stays for this long.
constexpr double GoMs = 1200;

TextCache countdown(
    [](std::int64_t tenths) {
        return Text("倒计时 " + Physics::Js::ToFixed(static_cast<double>(tenths) / 10, 1) + " s · 别抢跑");
    },
    4096);

/// Until the lamps turn green.
double SecondsLeft(const Runtime::SimFrame& frame) {
    return std::max(0.0, CountdownSeconds - (frame.FixedPhysics.SimTime - frame.DragRace.CountdownAt) / 1000);
}

}  // namespace

void RaceScreen::RefreshDrag(const Runtime::SimFrame& frame, float seconds) {
    if (_run.Follow(frame, static_cast<double>(seconds))) _view->SnapCamera();
    _controller.DragRunOff = _run.RunsOff(frame.Drivetrain.SpeedKph / 3.6);
    PlaceDragCars(frame);
    _strip->PlaceCars(_run.Player, _run.Opponent);
    RefreshDragTexts(frame);
}

void RaceScreen::PlaceDragCars(const Runtime::SimFrame& frame) {
    const bool counting = _run.Stage == DragRaceStage::Countdown, running = _run.Stage == DragRaceStage::Run;
    const double left = SecondsLeft(frame);
    _view->SetStartLights(!counting ? 0 : left <= 1 ? 3 : left <= 2 ? 2 : 1, running);

    const auto number = [](double value) { return static_cast<float>(value); };
    _view->SetCar({.X = number(_run.Player) - _view->NoseM(),
                   .Y = -LaneOffset,
                   .SpeedMs = number(frame.Drivetrain.SpeedKph / 3.6),
                   .LongAccel = number(std::clamp(frame.Drivetrain.AccelMs2, -14.0, 14.0)),
                   .Braking = frame.BrakeHeld});
    const bool brakes = _run.OpponentBrakes();
    _view->SetOpponent({.X = number(_run.Opponent) - _view->NoseM(),
                        .Y = LaneOffset,
                        .SpeedMs = number(_run.OpponentSpeed),
                        .LongAccel = brakes                                                       ? -7.0f
                                     : running && _run.Opponent < Visuals::DragStripPlan::FinishX ? 5.0f
                                                                                                  : 0.0f,
                        .Braking = brakes});
}

void RaceScreen::RefreshDragTexts(const Runtime::SimFrame& frame) {
    const Runtime::DragRaceFrame& race = frame.DragRace;
    Text go = "取消";
    std::optional<double> time, opponentTime;
    switch (_run.Stage) {
        case DragRaceStage::Idle:
            go = "开始";
            ShowBanner({});
            _cluster->ShowStatus(!_controller.IsOn()                            ? Text("先启动发动机，再点“开始”")
                                 : _run.OnLine(frame.Drivetrain.SpeedKph / 3.6) ? Text("和 AI 并排起跑 · 点“开始”")
                                                                                : Text("点“开始”回到起跑线"));
            break;
        case DragRaceStage::Countdown: {
            constexpr Text counts[] = {"1", "2", "3"};
            const double left = SecondsLeft(frame);
            ShowBanner(counts[std::clamp(static_cast<int>(std::ceil(left)), 1, 3) - 1], BannerLook::Count);
            _cluster->ShowStatus(countdown.Get(std::llround(left * 10)));
            break;
        }
        case DragRaceStage::Run: {
            const double sinceGo = frame.FixedPhysics.SimTime - race.GoAt;
            time = sinceGo / 1000;
            ShowBanner(sinceGo < GoMs ? Text("GO！") : Text(), BannerLook::Go);
            _cluster->ShowStatus(_controller.Automatic() ? Text("全油门 · 自动换挡") : Text("全油门！看转速灯升挡"));
            break;
        }
        case DragRaceStage::Finished:
            go = "再来一次";
            time = race.Time;
            opponentTime = race.AiTime;
            if (!time)
                ShowBanner("抢跑！本局无效", BannerLook::Bad);
            else if (race.Won.value_or(false))
                ShowBanner("你赢了！", BannerLook::Good);
            else
                ShowBanner("AI 先到", BannerLook::Bad);
            _cluster->ShowStatus(time ? Text("点“再来一次”回到起跑线") : Text("抢跑 · 本局无效"));
            if (time) _bestRun = std::min(*time, _bestRun.value_or(*time));
            break;
        default: ShowBanner({}); _cluster->ShowStatus("点“再来一次”回到起跑线");
    }
    _go->SetText(go);
    _go->SetClass("is-cancel", go == "取消");
    _clock->ShowRun(time);
    _clock->ShowBestRun(_bestRun);
    ShowOpponent(opponentTime);
}

void RaceScreen::ShowOpponent(std::optional<double> time) {
    const std::pair shown(time, _controller.DragOpponent());
    if (_shownOpponent == shown) return;
    _shownOpponent = shown;
    const char* car = shown.second == DragOpponentKind::Mirror ? "同款改装" : "原厂车";
    _clock->Opponent().SetText(time.value_or(0) > 0 ? "AI " + Physics::Js::ToFixed(*time, 2) + " s" : "AI · " + std::string(car));
}

void RaceScreen::PressGo() {
    if (_circuit) return;
    if (_run.Stage == DragRaceStage::Finished)
        _controller.RestartDragRace();
    else
        _controller.ToggleDragRace();
}

void RaceScreen::ToggleOpponent() {
    const bool mirror = _controller.DragOpponent() != DragOpponentKind::Mirror;
    _controller.SetDragOpponent(mirror ? DragOpponentKind::Mirror : DragOpponentKind::Factory);
    UiSettings::SetDragOpponent(mirror ? 1 : 0);
    ShowNotice(mirror ? Text("下一局的 AI 开和你一样的改装车：比的是谁跑得干净")
                      : Text("下一局的 AI 开这台车的原厂状态：改得比原厂快就能赢"));
}

}  // namespace Torvane::UI
