#include "physics/simulation/ShiftStateData.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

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
JsonValue ShiftStateData::ToJson() const { return Active ? WriteMembers(*this) : JsonValue::Null; }
ShiftStateData ShiftStateData::FromJson(const JsonValue& v) {
    if (Js::IsNullish(v)) return {};
    ShiftStateData shift = ReadMembers<ShiftStateData>(v);
    shift.Active = true;
    shift.DirectionKind = SimEvent::ParseDirection(shift.Direction);
    return shift;
}

}  // namespace Torvane::Physics
