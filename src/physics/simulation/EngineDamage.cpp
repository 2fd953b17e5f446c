#include "physics/simulation/EngineDamage.h"

#include "physics/simulation/Members.h"
#include "physics/values/JsMath.h"

namespace Torvane::Physics {

using namespace JsMath;

template <class Self, class Visitor>
void ComponentWear::Members(Self& self, Visitor& member) {
    member("wear", self.Wear);
    member("peak", self.Peak);
    member("stress", self.Stress);
    member("temperature", self.Temperature);
}
JsonValue ComponentWear::ToJson() const { return WriteMembers(*this); }
ComponentWear ComponentWear::FromJson(const JsonValue& v) { return ReadMembers<ComponentWear>(v); }

template <class Self, class Visitor>
void CylinderDamage::Members(Self& self, Visitor& member) {
    member("wear", self.Wear);
    member("leak", self.Leak);
    member("misfire", self.Misfire);
    member("heat", self.Heat);
}
JsonValue CylinderDamage::ToJson() const { return WriteMembers(*this); }
CylinderDamage CylinderDamage::FromJson(const JsonValue& v) { return ReadMembers<CylinderDamage>(v); }

Text DamageState::LastEvent() const {
    return _highLoadPending ? FormatHighLoadEvent(_highLoadSeconds, _highLoadTarget) : _lastEvent;
}

void DamageState::SetLastEvent(Text text) {
    _lastEvent = std::move(text);
    _highLoadPending = false;
}

void DamageState::SetHighLoadEvent(double seconds, Text target) {
    _highLoadPending = true;
    _highLoadSeconds = seconds;
    _highLoadTarget = std::move(target);
}

Text DamageState::FormatHighLoadEvent(double seconds, const Text& target) {
    return "高转暴露 " + JsMath::ToFixed(seconds, 1) + " / " + target.Str() + " 秒";
}

ComponentWear& DamageState::Component(std::string_view key) { return key == "piston" ? Piston : key == "seal" ? Seal : Bearing; }

void DamageState::Repair() {
    for (ComponentWear* part : {&Piston, &Seal, &Bearing}) {
        part->Wear = Clamp(Or(part->Wear, 0), 0, 1);
        part->Peak = Max(part->Wear, Clamp(Or(part->Peak, 0), 0, 1));
        part->Stress = Clamp(Or(part->Stress, 0), 0, 1);
        if (!IsFinite(part->Temperature)) part->Temperature = 28;
    }
    for (double* number : {&Wear, &ThermalDebt, &KnockDebt, &OverRevDebt, &Knock})
        if (!IsFinite(*number)) *number = 0;
    for (double* number : {&Health, &OutputFactor})
        if (!IsFinite(*number)) *number = 1;
    HighLoadSeconds = Max(0, Or(HighLoadSeconds, 0));
}

template <class Self, class Visitor>
void DamageState::Members(Self& self, Visitor& member) {
    member("health", self.Health);
    member("wear", self.Wear);
    member("thermalDebt", self.ThermalDebt);
    member("knockDebt", self.KnockDebt);
    member("overRevDebt", self.OverRevDebt);
    member("knock", self.Knock);
    member("fault", self.Fault);
    member("failed", self.Failed);
    member("lastEvent", self._lastEvent);
    member("outputFactor", self.OutputFactor);
    member("selectedCylinder", self.SelectedCylinder);
    member("cylinders", self.Cylinders);
    member("highLoadSeconds", self.HighLoadSeconds);
}

JsonValue DamageState::ToJson() const {
    const JsonValue object = WriteMembers(*this);
    object.Set("lastEvent", LastEvent());
    const JsonValue components = JsonValue::NewObject();
    components.Set("piston", Piston.ToJson()).Set("seal", Seal.ToJson()).Set("bearing", Bearing.ToJson());
    object.Set("components", components);
    return object;
}

DamageState DamageState::FromJson(const JsonValue& v) {
    DamageState state = ReadMembers<DamageState>(v);
    const JsonValue components = v.Get("components");
    for (const Text& key : PartKeys) {
        const JsonValue part = components.Get(key);
        // A part that was not stored is as worn as the engine.
        const double wear = Clamp(Or(state.Wear, 0), 0, 1);
        state.Component(key) = part.IsObject() ? ComponentWear::FromJson(part) : ComponentWear{wear, wear};
    }
    return state;
}

}  // namespace Torvane::Physics
