#include "physics/simulation/PhysicsState.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

template <class Self, class Visitor>
void PhysicsStateData::Members(Self& self, Visitor& member) {
    member("mapKpa", self.MapKpa);
    member("ve", self.Ve);
    member("boostKpa", self.BoostKpa);
    member.IfPresent("engineBrakeLoad", self.EngineBrakeLoad);
    member.IfPresent("drivelineMechanicalLoad", self.DrivelineMechanicalLoad);
}
JsonValue PhysicsStateData::ToJson() const { return WriteMembers(*this); }
PhysicsStateData PhysicsStateData::FromJson(const JsonValue& v) { return ReadMembers<PhysicsStateData>(v); }

template <class Self, class Visitor>
void FixedPhysicsState::Members(Self& self, Visitor& member) {
    member("step", self.Step);
    member("accumulator", self.Accumulator);
    member("simTime", self.SimTime);
    member("phase", self.Phase);
    member("ticks", self.Ticks);
    member("lastPublish", self.LastPublish);
}
JsonValue FixedPhysicsState::ToJson() const { return WriteMembers(*this); }
FixedPhysicsState FixedPhysicsState::FromJson(const JsonValue& v) { return ReadMembers<FixedPhysicsState>(v); }

}  // namespace Torvane::Physics
