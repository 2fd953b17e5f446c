#include "physics/simulation/AutomaticTransmission.h"

#include <algorithm>
#include <cmath>

#include "physics/simulation/Lag.h"
#include "physics/simulation/Members.h"
#include "physics/simulation/Simulation.h"

namespace Torvane::Physics {

using namespace JsMath;

template <class Self, class Visitor>
void LaunchControlState::Members(Self& self, Visitor& member) {
    member("armed", self.Armed);
    member("launchRpm", self.LaunchRpm);
}
JsonValue LaunchControlState::ToJson() const { return WriteMembers(*this); }
LaunchControlState LaunchControlState::FromJson(const JsonValue& v) { return ReadMembers<LaunchControlState>(v); }

void AutomaticTransmissionState::Spread(const JsonValue& patch) {
    if (!patch.IsObject()) return;
    for (const auto& [key, value] : patch.Properties()) {
        if (key == "mode")
            Mode = J::S(patch, key).value_or(Text());
        else if (key == "upshiftRpm")
            UpshiftRpm = J::NOpt(patch, key);
        else if (key == "downshiftRpm")
            DownshiftRpm = J::NOpt(patch, key);
        else if (key == "shiftDurationMs")
            ShiftDurationMs = J::N(patch, key);
        else if (key == "launchRpm")
            LaunchRpm = J::N(patch, key);
        else if (key == "lastShiftAt")
            LastShiftAt = J::N(patch, key);
        else {
            const auto known = std::ranges::find(Extras, key, &std::pair<Text, JsonValue>::first);
            if (known == Extras.end())
                Extras.emplace_back(key, value.DeepClone());
            else
                known->second = value.DeepClone();
        }
    }
}

JsonValue AutomaticTransmissionState::ToJson() const {
    MemberWriter member;
    member("mode", Mode);
    member("upshiftRpm", UpshiftRpm);
    member("downshiftRpm", DownshiftRpm);
    member("shiftDurationMs", ShiftDurationMs);
    member("launchRpm", LaunchRpm);
    member("lastShiftAt", LastShiftAt);
    for (const auto& [key, value] : Extras) member.Object.Set(key, value.DeepClone());
    return member.Object;
}

namespace {

constexpr double ShiftSpacingMs = 420;

}  // namespace

std::optional<double> Simulation::dynoPeakPowerRpm(double redline) const {
    return _config.DynoCurve && _config.DynoCurve->Redline == redline ? std::optional(_config.DynoCurve->PeakHpRpm)
                                                                      : std::nullopt;
}

ShiftPoints Simulation::recommendedAutoShiftPoints() const {
    const double redline = operatingRedline();
    const double peak = Or(dynoPeakPowerRpm(redline), 0.88 * redline);
    return {Min(0.97 * redline, Max(peak, 0.82 * redline)), Max(limiterIdleRpm() + 450, Min(0.55 * redline, 0.58 * peak))};
}

ShiftPoints Simulation::appShiftPoints(double pedal) const {
    const double redline = operatingRedline();
    const double idle = limiterIdleRpm();
    const double span = Max(1, redline - idle);
    std::optional<double> known = dynoPeakPowerRpm(redline);
    if (!known) known = _config.AppBehavior.PeakPowerRpm;
    const double peak = Or(known, 0.88 * redline);
    const double fullUp = Min(0.97 * redline, Max(peak, 0.88 * redline));
    const double lightUp = Min(fullUp, Max(idle + 600, idle + 0.14 * span));
    const double lightDown = Max(idle + 250, idle + 0.06 * span);
    const double fullDown = Max(idle + 450, Min(0.55 * redline, 0.58 * peak));
    const double weight = Smoothstep(pedal, 0.2, 0.95);
    return {lightUp + (fullUp - lightUp) * weight, Max(idle + 150, lightDown + (fullDown - lightDown) * weight)};
}

void Simulation::appTrackShiftPedal(double now) {
    const double command = Clamp(Or(_throttleState.Command, 0), 0, 1);
    const double seconds = IsFinite(_appShiftPedalAt) ? Clamp((now - _appShiftPedalAt) / 1000, 0, 1) : 1;
    _appShiftPedalAt = now;
    _appShiftPedal = command > _appShiftPedal ? command : _appShiftPedal + Lag(seconds, 1) * (command - _appShiftPedal);
}

bool Simulation::appDriftHoldsGear() const {
    if (!_appTrack || !_appTrack->Slides()) return false;
    const double speed = Max(0, _drivetrain.SpeedKph) / 3.6;
    const double wheel = _appTrack->Slide.DriftWheelMs;
    return _appTrack->Handbrake || std::abs(_appTrack->Slide.Slip) > 0.12 || wheel > 1.25 * speed + 2 || wheel < 0.7 * speed - 1;
}

void Simulation::updateAutomaticTransmission(double now, double throttleArea) {
    const AutomaticTransmissionState& automatic = _automaticTransmission;
    const bool adaptive = _config.AppBehavior.ShiftSchedule && !automatic.UpshiftRpm && !automatic.DownshiftRpm;
    if (adaptive) appTrackShiftPedal(now);
    if ((_appTrack && _appTrack->Reverse) || automatic.Mode != "auto" || _engineState != "on" || _shiftState ||
        _transmissionDamage->Failed || now - automatic.LastShiftAt < ShiftSpacingMs)
        return;

    const double throttle = Clamp(Or(throttleArea, 0), 0, 1);
    const double delta = _controls.Gear == 0 && throttle > 0.04 ? 1 : adaptive ? adaptiveShift() : scheduledShift(throttle);
    if (delta == 0) return;
    const double gear = _controls.Gear;
    _automaticShiftRequested = true;
    shift(delta);
    _automaticShiftRequested = false;
    if (_controls.Gear != gear) _automaticTransmission.LastShiftAt = now;
}

/// The change of gear by fixed shift speeds.
double Simulation::scheduledShift(double throttle) const {
    const TransmissionConfig& transmission = _config.Transmission;
    const double gear = _controls.Gear;
    const ShiftPoints recommended = recommendedAutoShiftPoints();
    const double up = _automaticTransmission.UpshiftRpm.value_or(recommended.UpshiftRpm);
    const double down = _automaticTransmission.DownshiftRpm.value_or(recommended.DownshiftRpm);
    const auto rpmIn = [&](double next) { return _rpm * transmission.RatioAt(next) / transmission.RatioAt(gear); };

    if (gear > 0 && gear < transmission.TopGear() && _rpm >= up) return rpmIn(gear + 1) > 0.92 * down ? 1 : 0;
    return gear > 1 && _rpm <= down && throttle > 0.1 && rpmIn(gear - 1) < 0.985 * operatingRedline() ? -1 : 0;
}

/// The change of gear by how hard the driver has pressed the pedal.
double Simulation::adaptiveShift() const {
    const TransmissionConfig& transmission = _config.Transmission;
    const double gear = _controls.Gear;
    const double redline = operatingRedline();
    const ShiftPoints points = appShiftPoints(_appShiftPedal);
    const double ratio = transmission.RatioAt(gear);
    const double roadRpm =
        transmission.TireCircumferenceM > 0
            ? transmission.FinalDrive * ratio * (Max(0, _drivetrain.SpeedKph) / 3.6 / transmission.TireCircumferenceM * 60)
            : _rpm;
    const bool canGoUp = gear > 0 && gear < transmission.TopGear();
    const bool lifted = Clamp(Or(_throttleState.Command, 0), 0, 1) < 0.02;
    const bool upAllowed = canGoUp && (!lifted || _rpm >= 0.97 * redline);

    if (_appTrack) {
        if (gear > 1 && IsFinite(roadRpm) && roadRpm * transmission.RatioAt(gear - 1) / ratio <= 0.72 * redline) return -1;
        if (appDriftHoldsGear()) return canGoUp && IsFinite(roadRpm) && roadRpm >= 0.76 * redline ? 1 : 0;
        const double full = appShiftPoints(1).UpshiftRpm;
        const double up = full + (Min(full, 0.8 * redline) - full) * (1 - Smoothstep(_appShiftPedal, 0.3, 0.8));
        return upAllowed && _rpm >= up ? 1 : 0;
    }

    const bool hard = _appShiftPedal >= 0.85;
    const double rpm = hard || !IsFinite(roadRpm) ? _rpm : Min(_rpm, roadRpm);
    if (upAllowed && rpm >= points.UpshiftRpm)
        return rpm * transmission.RatioAt(gear + 1) / ratio >= points.DownshiftRpm * (hard ? 0.92 : 1) ? 1 : 0;
    if (gear > 1 && rpm <= points.DownshiftRpm) {
        const double lower = rpm * transmission.RatioAt(gear - 1) / ratio;
        if (lower <= points.UpshiftRpm - 200 && lower < 0.985 * redline) return -1;
    }
    return 0;
}

void Simulation::launchToggle() {
    if (_engineState != "on") return setPresetStatus("弹射起步需要先启动发动机");
    if (_controls.Gear != 1) return setPresetStatus("弹射起步请先挂入 1 挡");
    if (_drivetrain.SpeedKph > 8) return setPresetStatus("车辆已在移动，无法使用弹射起步");
    _launchControl.Armed = !_launchControl.Armed;
    if (_launchControl.Armed) {
        _dragRace.AutoThrottle = false;
        _launchControl.LaunchRpm =
            Max(_controls.IdleRpm + 400, Min(0.82 * operatingRedline(), Or(_automaticTransmission.LaunchRpm, 2600)));
        setPresetStatus("弹射起步已就绪：油门自动保持 70%，按住刹车保持静止，松开刹车即起步");
    } else {
        setPresetStatus("弹射起步已关闭");
    }
    emitChallenge();
}

}  // namespace Torvane::Physics
