#include "physics/simulation/StartupAfterfire.h"

#include "physics/simulation/Members.h"
#include "physics/simulation/Simulation.h"

namespace Torvane::Physics {

using namespace JsMath;

template <class Self, class Visitor>
void StartupAfterfireState::Members(Self& self, Visitor& member) {
    member("session", self.Session);
    member("armed", self.Armed);
    member("descending", self.Descending);
    member("peakRpm", self.PeakRpm);
    member("lastRpm", self.LastRpm);
    member("nextAt", self.NextAt);
    member("expiresAt", self.ExpiresAt);
    member("intents", self.Intents);
    member("maxIntents", self.MaxIntents);
    member("lastRequestAt", self.LastRequestAt);
}
JsonValue StartupAfterfireState::ToJson() const { return WriteMembers(*this); }
StartupAfterfireState StartupAfterfireState::FromJson(const JsonValue& v) { return ReadMembers<StartupAfterfireState>(v); }

void Simulation::resetStartupAfterfire(double session) {
    _startupAfterfire = {};
    _startupAfterfire.Session = session;
    _startupAfterfire.PeakRpm = _startupAfterfire.LastRpm = Max(0, Or(_rpm, 0));
}

void Simulation::advanceStartupAfterfire(double now) {
    StartupAfterfireState& s = _startupAfterfire;
    if (s.Session != _engineSession) return resetStartupAfterfire(_engineSession);

    const bool catching = _engineState == "catching";
    if (Or(_controls.Pops, 0) > 0 && !_damage->Failed && (catching || _engineState == "on")) {
        const double idle = _controls.IdleRpm;
        const double span = Max(260, _config.Profile.StartFlareRpm - idle);
        if (!s.Armed) {
            if (catching && _rpm >= idle + 0.72 * span) armStartupAfterfire(now, span);
        } else {
            popOnTheWayDown(now, span, idle + Max(110, 0.1 * span));
        }
    }
    s.LastRpm = _rpm;
}

void Simulation::armStartupAfterfire(double now, double span) {
    StartupAfterfireState& s = _startupAfterfire;
    s.PeakRpm = _rpm;
    s.Armed = true;
    s.ExpiresAt = now + Min(1080, 690 + 0.34 * span);
    s.MaxIntents = afterfireRandom() < 0.62 ? 2 : 1;
    if (afterfireRandom() < 0.2) s.MaxIntents += 1;
}

void Simulation::popOnTheWayDown(double now, double span, double settledRpm) {
    StartupAfterfireState& s = _startupAfterfire;
    s.PeakRpm = Max(s.PeakRpm, _rpm);
    if (_engineState == "catching" && _rpm < s.LastRpm - Max(0.9, 0.002 * span) && !s.Descending &&
        s.PeakRpm - _rpm >= Max(68, 0.12 * span)) {
        s.Descending = true;
        s.NextAt = now + 58 + 105 * afterfireRandom();
    }
    if (s.Descending && _rpm > settledRpm && now < s.ExpiresAt && s.Intents < s.MaxIntents) {
        if (now < s.NextAt || now < s.LastRequestAt + 185) return;
        const double strength = Clamp(0.5 + 0.32 * Clamp((s.PeakRpm - _rpm) / span, 0, 1) + 0.22 * afterfireRandom(), 0.46, 1.02);
        if (!requestAfterfire("startup", strength)) return;
        s.LastRequestAt = now;
        s.Intents += 1;
        s.NextAt = now + 235 + 170 * afterfireRandom();
    } else if (_rpm <= settledRpm || now >= s.ExpiresAt || s.Intents >= s.MaxIntents) {
        s.Descending = false;
        s.NextAt = Infinity;
    }
}

}  // namespace Torvane::Physics
