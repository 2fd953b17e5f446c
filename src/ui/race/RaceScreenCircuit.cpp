#include <algorithm>
#include <cmath>

#include "ui/kit/UiSettings.h"
#include "ui/race/RaceScreen.h"

// What the race screen does on a circuit.
namespace Torvane::UI {

using Visuals::TrackCarPose;

namespace {

/// After a car hit the wall.
constexpr float RescueSeconds = 4;
/// No bend ahead asks for less than this, in km/h.
constexpr double NoLimit = 300;
/// A nearer ghost would hide the car, in metres.
constexpr double GhostDistance = 3;

TrackCarPose PoseOf(const Runtime::SimFrame& frame) {
    const Runtime::TrackFrame& track = frame.Track;
    const auto number = [](double value) { return static_cast<float>(value); };
    const double direction = track.Reverse ? -1 : 1;
    return {.X = number(track.X),
            .Y = number(track.Y),
            .Heading = number(track.Heading),
            .SpeedMs = number(direction * frame.Drivetrain.SpeedKph / 3.6),
            .Steer = number(track.Steer),
            .LongAccel = number(direction * std::clamp(frame.Drivetrain.AccelMs2, -14.0, 14.0)),
            .LatAccel = number(track.LatAccel),
            .Braking = frame.BrakeHeld || track.Handbrake,
            .Reversing = track.Reverse,
            .Slip = number(track.Slip),
            .Slide = number(track.RearSlide),
            .RearSpinMs = number(track.SpinRear)};
}

}  // namespace

void RaceScreen::RefreshCircuit(const Runtime::SimFrame& frame, float seconds) {
    const Runtime::TrackFrame& track = frame.Track;
    if (!track.Present) return ShowBanner({});
    _clock->ShowLap(track, _circuit->Endless);
    RaceMenu::ShowSwitch(*_drift, "漂移 开", "漂移 关", track.Drift);
    SetClass("race-screen--drift", track.Drift);
    RefreshBanner(frame);

    _rescueSeconds = track.Wall ? RescueSeconds : std::max(0.0f, _rescueSeconds - seconds);
    _rescue->SetClass("is-shown", track.Off || _rescueSeconds > 0 || track.WrongWay);
    _cluster->ShowCorner(*_circuit, track);

    const TrackCarPose pose = PoseOf(frame);
    _view->SetCar(pose);
    if (_circuit->Endless) return;
    RefreshGhost(frame, pose);
    _map->PlaceCar(track.X, track.Y);
}

void RaceScreen::RefreshBanner(const Runtime::SimFrame& frame) {
    const Runtime::TrackFrame& track = frame.Track;
    if (frame.Damage.Present && frame.Damage.Failed) return ShowBanner("发动机坏了 · 退出后在驾驶页修理", BannerLook::Bad);
    if (track.WrongWay) return ShowBanner("方向反了", BannerLook::Bad);
    if (track.Off) return ShowBanner(_circuit->Endless ? Text("冲出路面") : Text("冲出赛道 · 这一圈不计最佳"), BannerLook::Bad);
    if (track.Wall) return ShowBanner("撞到护栏", BannerLook::Bad);
    const bool tooFast =
        !_controller.BrakeAssist && !track.Reverse && track.LimitKph < NoLimit && frame.Drivetrain.SpeedKph > track.LimitKph + 3;
    ShowBanner(tooFast ? Text("刹车！") : Text());
}

void RaceScreen::RefreshGhost(const Runtime::SimFrame& frame, const TrackCarPose& pose) {
    const Runtime::TrackFrame& track = frame.Track;
    const double lapS = track.Timing ? track.LapMs / 1000 : 0;
    _ghost->Update(track.Lap, lapS, track.BestLapMs, track.LastLapMs, track.LastLapOffs > 0,
                   {.X = pose.X,
                    .Y = pose.Y,
                    .Heading = pose.Heading,
                    .SpeedMs = pose.SpeedMs,
                    .Steer = pose.Steer,
                    .LatAccel = pose.LatAccel,
                    .LongAccel = pose.LongAccel,
                    .S = static_cast<float>(track.S),
                    .Braking = pose.Braking});
    const auto ghost = UiSettings::RaceGhost() ? _ghost->Ghost(lapS) : std::nullopt;
    if (ghost && std::hypot(ghost->X - pose.X, ghost->Y - pose.Y) >= GhostDistance)
        _view->SetGhost({.X = ghost->X,
                         .Y = ghost->Y,
                         .Heading = ghost->Heading,
                         .SpeedMs = ghost->SpeedMs,
                         .Steer = ghost->Steer,
                         .LongAccel = ghost->LongAccel,
                         .LatAccel = ghost->LatAccel,
                         .Braking = ghost->Braking});
    else
        _view->HideGhost();
    _clock->ShowGap(_ghost->Gap(track.Timing, lapS, track.S));
}

void RaceScreen::Rescue() {
    if (!_circuit) return;
    _controller.RescueTrack();
    _view->SnapCamera();
}

void RaceScreen::ToggleAssist() {
    const bool on = _controller.BrakeAssist = !_controller.BrakeAssist;
    UiSettings::SetRaceBrakeAssist(on);
    ShowNotice(on ? Text("辅助刹车已打开：太快时车会自己收油、刹车") : Text("辅助刹车已关闭"));
}

void RaceScreen::ToggleGhost() {
    const bool on = !UiSettings::RaceGhost();
    UiSettings::SetRaceGhost(on);
    ShowNotice(!on                 ? Text("影子车已关闭（最佳圈照常记录）")
               : _ghost->HasBest() ? Text("影子车回来了：它重放你的最佳圈")
                                   : Text("影子车：先跑出一圈不出赛道的成绩，它就会按那一圈重放"));
}

void RaceScreen::ToggleDrift() {
    if (!_circuit) return;
    // The mode in force, which may not be what was stored.
    const bool on = !_controller.DriftMode();
    if (on && _body == TrackVehicleKind::Bike) return ShowNotice("摩托车不能开漂移模式（在“变速箱 · 车辆”页换个车身就行）");
    UiSettings::SetRaceDrift(on);
    _controller.SetDriftMode(on);
}

}  // namespace Torvane::UI
