#include "physics/simulation/StopCoastState.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

template <class Self, class Visitor>
void StopCoastState::Members(Self& self, Visitor& member) {
    member("session", self.Session);
    member("startedAt", self.StartedAt);
    member("startRpm", self.StartRpm);
    member("closing", self.Closing);
    member.IfPresent("failure", self.Failure);
}
JsonValue StopCoastState::ToJson() const { return Active ? WriteMembers(*this) : JsonValue::Null; }
StopCoastState StopCoastState::FromJson(const JsonValue& v) {
    if (Js::IsNullish(v)) return {};
    StopCoastState coast = ReadMembers<StopCoastState>(v);
    coast.Active = true;
    return coast;
}

}  // namespace Torvane::Physics
