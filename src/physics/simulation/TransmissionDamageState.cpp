#include "physics/simulation/TransmissionDamageState.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

using namespace JsMath;

void TransmissionDamageState::Repair() {
    for (double* number : {&Wear, &GearWear, &ClutchWear, &ShockDebt, &ConflictDebt}) *number = Clamp(Or(*number, 0), 0, 1);
    for (double* number : {&Health, &OutputFactor}) *number = IsFinite(*number) ? Clamp(*number, 0, 1) : 1;
    if (SelectedComponent != "clutch") SelectedComponent = "gear";
    if (!IsFinite(LastShiftAt)) LastShiftAt = -Infinity;
    HighSlipSeconds = Max(0, Or(HighSlipSeconds, 0));
    AbuseCount = Max(0, Or(AbuseCount, 0));
}

template <class Self, class Visitor>
void TransmissionDamageState::Members(Self& self, Visitor& member) {
    member("health", self.Health);
    member("wear", self.Wear);
    member("gearWear", self.GearWear);
    member("clutchWear", self.ClutchWear);
    member("shockDebt", self.ShockDebt);
    member("conflictDebt", self.ConflictDebt);
    member("failed", self.Failed);
    member("fault", self.Fault);
    member("lastEvent", self.LastEvent);
    member("outputFactor", self.OutputFactor);
    member("selectedComponent", self.SelectedComponent);
    member("lastShiftAt", self.LastShiftAt);
    member("highSlipSeconds", self.HighSlipSeconds);
    member("abuseCount", self.AbuseCount);
}
JsonValue TransmissionDamageState::ToJson() const { return WriteMembers(*this); }
TransmissionDamageState TransmissionDamageState::FromJson(const JsonValue& v) {
    TransmissionDamageState state = ReadMembers<TransmissionDamageState>(v);
    if (!v.Get("fault").IsString()) state.Fault = TransmissionDamageState().Fault;
    if (!v.Get("lastEvent").IsString()) state.LastEvent = TransmissionDamageState().LastEvent;
    return state;
}

}  // namespace Torvane::Physics
