#include "physics/simulation/StartupAfterfire.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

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

}  // namespace Torvane::Physics
