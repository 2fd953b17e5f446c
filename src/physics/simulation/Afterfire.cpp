#include "physics/simulation/Afterfire.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

template <class Self, class Visitor>
void AfterfireWave::Members(Self& self, Visitor& member) {
    member("born", self.Born);
    member("duration", self.Duration);
    member("energy", self.Energy);
    member.IfPresent("kind", self.Kind);
    member("oxygen", self.Oxygen);
    member("manifoldC", self.ManifoldC);
    member("pipeC", self.PipeC);
    member("sourceCyl", self.SourceCyl);
    member("bankIndex", self.BankIndex);
    member.IfPresent("layoutKind", self.LayoutKind);
    member("progress", self.Progress);
    member("tailLit", self.TailLit);
}
JsonValue AfterfireWave::ToJson() const { return WriteMembers(*this); }
AfterfireWave AfterfireWave::FromJson(const JsonValue& v) { return ReadMembers<AfterfireWave>(v); }

template <class Self, class Visitor>
void AfterfireStateData::Members(Self& self, Visitor& member) {
    member("manifoldC", self.ManifoldC);
    member("catalystC", self.CatalystC);
    member("pipeC", self.PipeC);
    member("residualFuelMg", self.ResidualFuelMg);
    member("fuelFilmMg", self.FuelFilmMg);
    member("oxygen", self.Oxygen);
    member("pendingKind", self.PendingKind);
    member("pendingStrength", self.PendingStrength);
    member("pendingUntil", self.PendingUntil);
    member("pendingIssuedAt", self.PendingIssuedAt);
    member("lastFuelReleaseAt", self.LastFuelReleaseAt);
    member("lastIgnitionAt", self.LastIgnitionAt);
    member("flame", self.Flame);
    member("pipeFlash", self.PipeFlash);
    member("ignitionReadiness", self.IgnitionReadiness);
    member("waves", self.Waves);
    member("energy", self.Energy);
    member("eventCount", self.EventCount);
    member("lastKind", self.LastKind);
    member("seed", self.Seed);
}
JsonValue AfterfireStateData::ToJson() const { return WriteMembers(*this); }
AfterfireStateData AfterfireStateData::FromJson(const JsonValue& v) { return ReadMembers<AfterfireStateData>(v); }

}  // namespace Torvane::Physics
