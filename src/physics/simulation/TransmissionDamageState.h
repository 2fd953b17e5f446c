#pragma once

#include "physics/simulation/DamageTexts.h"
#include "physics/values/JsMath.h"
#include "physics/values/JsonValue.h"

namespace Torvane::Physics {

/// Wear and damage of the gearbox behind one engine type.
struct TransmissionDamageState {
    double Health = 1;        ///< 0..1
    double Wear = 0;          ///< the larger of gears and clutch, 0..1
    double GearWear = 0;      ///< 0..1
    double ClutchWear = 0;    ///< 0..1
    double ShockDebt = 0;     ///< recent shocks, 0..1
    double ConflictDebt = 0;  ///< recent shifts in each other's way, 0..1
    bool Failed = false;      ///< broken until it is repaired
    Text Fault = HealthyText;
    Text LastEvent = NothingText;
    double OutputFactor = 1;                 ///< on the drive, 0 when failed
    Text SelectedComponent = "gear";         ///< the more worn one, "gear" or "clutch"
    double LastShiftAt = -JsMath::Infinity;  ///< ms
    double HighSlipSeconds = 0;              ///< s
    double AbuseCount = 0;                   ///< abusive shifts

    /// Takes numbers that were stored broken back into their range.
    void Repair();
    JsonValue ToJson() const;
    static TransmissionDamageState FromJson(const JsonValue& v);
    template <class Self, class Visitor>
    static void Members(Self& self, Visitor& member);
};

}  // namespace Torvane::Physics
