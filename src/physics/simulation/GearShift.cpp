#include "physics/simulation/GearShift.h"

#include <cmath>
#include <numbers>

#include "physics/simulation/Members.h"
#include "physics/simulation/Simulation.h"

namespace Torvane::Physics {

using namespace JsMath;

template <class Self, class Visitor>
void ShiftStateData::Members(Self& self, Visitor& member) {
    member("start", self.Start);
    member("fromRpm", self.FromRpm);
    member("toRpm", self.ToRpm);
    member("peakRpm", self.PeakRpm);
    member("direction", self.Direction);
    member("oldGear", self.OldGear);
    member("nextGear", self.NextGear);
    member("oldTotal", self.OldTotal);
    member("nextTotal", self.NextTotal);
    member("cutMs", self.CutMs);
    member("settleMs", self.SettleMs);
    member("ratioMismatch", self.RatioMismatch);
    member("lashPending", self.LashPending);
    member("lashFired", self.LashFired);
    member("clutchSnap", self.ClutchSnap);
}
JsonValue ShiftStateData::ToJson() const { return WriteMembers(*this); }
ShiftStateData ShiftStateData::FromJson(const JsonValue& v) { return ReadMembers<ShiftStateData>(v); }

namespace {

/// Lengths of the two phases of a shift, ms.
struct ShiftTimes {
    double UpCut, UpSettle, DownCut, DownSettle;
};

ShiftTimes TimesOf(const Text& character) {
    static constexpr std::pair<std::string_view, ShiftTimes> Known[] = {{"v12", {44, 92, 18, 112}},
                                                                        {"v10", {46, 94, 22, 108}},
                                                                        {"w16", {52, 94, 30, 96}},
                                                                        {"rotary", {42, 82, 25, 86}},
                                                                        {"vr38", {48, 104, 32, 98}}};
    for (const auto& [name, times] : Known)
        if (character == name) return times;
    return {58, 128, 42, 118};
}

/// These engines blip the throttle on a downshift.
bool Blips(const Text& character) { return character == "v12" || character == "v10"; }

}  // namespace

void Simulation::shift(double delta) {
    if (_engineState != "on") return;
    const TransmissionConfig& transmission = _config.Transmission;
    const double gear = _controls.Gear;
    const double next = Max(0, Min(static_cast<double>(transmission.Ratios.size()) - 1, gear + delta));
    if (next == gear) return;
    const double idle = _controls.IdleRpm;
    const double redline = operatingRedline();
    const double oldTotal = Or(transmission.RatioAt(gear), 0) * transmission.FinalDrive;
    const double nextTotal = Or(transmission.RatioAt(next), 0) * transmission.FinalDrive;
    const Text direction = next == 0 ? Text("neutral") : gear == 0 ? Text("engage") : next > gear ? Text("up") : Text("down");
    const double fromRpm = _rpm;

    if (_transmissionDamage->Failed) {
        _controls.Gear = _lastSelectedGear = 0;
        return setPresetStatus("变速箱已故障：无法挂入前进挡，请熄火后点击“维修变速箱”");
    }
    const double roadRpm = rpmAtVehicleSpeed(_drivetrain.SpeedKph, next);
    if (registerTransmissionShift(direction, roadRpm, fromRpm, redline, idle).Failed) return;
    _controls.Gear = _lastSelectedGear = next;

    if (direction == "neutral") {
        _shiftState.reset();
        _revMatchBlip = 0;
        _targetRpm = Max(idle + 30, Min(0.99 * redline, 0.985 * fromRpm));
        releaseDrivetrain();
        return playShiftJolt(direction);
    }

    const bool up = direction == "up", down = direction == "down";
    const bool blips = Blips(_config.Profile.Character);
    const double ratioRpm = Truthy(oldTotal) && Truthy(nextTotal) ? fromRpm * nextTotal / oldTotal : roadRpm;
    const double settledRpm = Max(idle + 50, Min(0.99 * redline, up ? Max(roadRpm, ratioRpm) : roadRpm));
    const ShiftTimes times = TimesOf(_config.Profile.Character);

    ShiftStateData& s = _shiftState.emplace();
    s.Start = _fixedPhysics.SimTime;
    s.FromRpm = fromRpm;
    s.ToRpm = settledRpm;
    s.PeakRpm = blips && down ? Min(0.965 * redline, Max(fromRpm + 380, ratioRpm, settledRpm)) : settledRpm;
    s.Direction = direction;
    s.OldGear = gear;
    s.NextGear = next;
    s.OldTotal = oldTotal;
    s.NextTotal = nextTotal;
    s.CutMs = up ? times.UpCut : down ? times.DownCut : 56;
    s.SettleMs = up ? times.UpSettle : down ? times.DownSettle : 176;
    s.RatioMismatch = Clamp((settledRpm - fromRpm) / Max(500, redline - idle), -1, 1);
    s.LashPending = true;
    s.ClutchSnap = up ? 0.84 : down ? 0.7 : 0.42;
    if (blips && down) _revMatchBlip = 1;
    playShiftJolt(direction);
    if (up && _config.Induction.HasBov) playBlowOff(Max(0.16, _engineFlow.TurboSpool), "shift");

    if (_automaticShiftRequested) {
        const double duration = Max(20, _automaticTransmission.ShiftDurationMs);
        s.CutMs = duration * s.CutMs / Max(1, s.CutMs + s.SettleMs);
        s.SettleMs = duration - s.CutMs;
    } else {
        _automaticTransmission.LastShiftAt = _fixedPhysics.SimTime;
    }
    if (down && fromRpm > idle + 1700) requestAfterfire("downshift", 0.98);
    if (up && fromRpm > idle + 2400) requestAfterfire("upshift", blips ? 0.52 : 0.64);
}

bool Simulation::advanceShiftState(double now, double dt) {
    if (!_shiftState) {
        _shiftTorqueCut = Max(0, _shiftTorqueCut - 6.6 * dt);
        _shiftJolt = Max(0, _shiftJolt - 8 * dt);
        _revMatchBlip = Max(0, _revMatchBlip - 14 * dt);
        return false;
    }
    ShiftStateData& s = *_shiftState;
    const bool down = s.Direction == "down";
    const bool blip = down && _config.Profile.Character == "v12";
    const double elapsed = now - s.Start;
    _revMatchBlip = blip ? std::sin(std::numbers::pi * Clamp(elapsed / (s.CutMs + s.SettleMs), 0, 1)) : 0;

    if (elapsed < s.CutMs) {
        _shiftTorqueCut = Max(blip ? 0.34 : 0.72, 1 - 0.18 * elapsed / s.CutMs);
        _shiftJolt = Max(_shiftJolt, 0.6);
        _rpm += (s.FromRpm - _rpm) * Min(1, 16 * dt);
        return true;
    }

    const double settled = Clamp((elapsed - s.CutMs) / s.SettleMs, 0, 1);
    if (settled >= 0.46 && !s.LashFired) {
        exciteDrivelineLash(down ? -1 : 1, s.ToRpm - s.FromRpm, s.ClutchSnap);
        s.LashFired = true;
    }
    _shiftTorqueCut = Max(0.1, (blip ? 0.3 : 0.58) * (1 - settled));
    _shiftJolt = Max(0, 0.72 * (1 - settled));
    if (!blip || !(s.PeakRpm > s.ToRpm + 20))
        _rpm = s.FromRpm + Smoothstep(settled, 0, 1) * (s.ToRpm - s.FromRpm);
    else if (settled < 0.38)
        _rpm = s.FromRpm + (s.PeakRpm - s.FromRpm) * Smoothstep(settled, 0, 0.38);
    else
        _rpm = s.PeakRpm + (s.ToRpm - s.PeakRpm) * Smoothstep(settled, 0.38, 1);
    if (settled >= 1) {
        _rpm = s.ToRpm;
        _shiftState.reset();
    }
    return true;
}

void Simulation::playShiftJolt(const Text& direction) {
    if (_engineState != "on") return;
    const bool clutchShift = direction != "neutral" && direction != "engage";
    const double cut = !clutchShift ? 0.42 : direction != "down" ? 1 : Blips(_config.Profile.Character) ? 0.38 : 0.7;
    _shiftTorqueCut = Max(_shiftTorqueCut, cut);
    _shiftJolt = Max(_shiftJolt, clutchShift ? 1 : 0.45);
    emit({.Type = SimEventType::ShiftJolt, .Direction = SimEvent::ParseDirection(direction)});
}

}  // namespace Torvane::Physics
