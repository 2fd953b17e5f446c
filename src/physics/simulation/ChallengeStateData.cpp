#include "physics/simulation/ChallengeStateData.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

template <class Self, class Visitor>
void ChallengeTimes::Members(Self& self, Visitor& member) {
    member("100", self.Time100);
    member("200", self.Time200);
    member("300", self.Time300);
}
JsonValue ChallengeTimes::ToJson() const { return WriteMembers(*this); }
ChallengeTimes ChallengeTimes::FromJson(const JsonValue& v) { return ReadMembers<ChallengeTimes>(v); }

template <class Self, class Visitor>
void ChallengeStateData::Members(Self& self, Visitor& member) {
    member("mode", self.Mode);
    member("started", self.Started);
    member("startedAt", self.StartedAt);
    member("times", self.Times);
    member("maxSpeedKph", self.MaxSpeedKph);
    member("peakPowerPs", self.PeakPowerPs);
    member("highLoadSeconds", self.HighLoadSeconds);
}
JsonValue ChallengeStateData::ToJson() const { return WriteMembers(*this); }
ChallengeStateData ChallengeStateData::FromJson(const JsonValue& v) { return ReadMembers<ChallengeStateData>(v); }

}  // namespace Torvane::Physics
