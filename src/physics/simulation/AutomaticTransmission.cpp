#include "physics/simulation/AutomaticTransmission.h"

#include <algorithm>

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

using namespace JsMath;

template <class Self, class Visitor>
void LaunchControlState::Members(Self& self, Visitor& member) {
    member("armed", self.Armed);
    member("launchRpm", self.LaunchRpm);
}
JsonValue LaunchControlState::ToJson() const { return WriteMembers(*this); }
LaunchControlState LaunchControlState::FromJson(const JsonValue& v) { return ReadMembers<LaunchControlState>(v); }

void AutomaticTransmissionState::Spread(const JsonValue& patch) {
    if (!patch.IsObject()) return;
    for (const auto& [key, value] : patch.Properties()) {
        if (key == "mode") {
            Mode = J::S(patch, key).value_or(Text());
            ModeKind = Mode == "auto" ? GearboxMode::Automatic : GearboxMode::Manual;
        } else if (key == "upshiftRpm") {
            UpshiftRpm = J::NOpt(patch, key);
        } else if (key == "downshiftRpm") {
            DownshiftRpm = J::NOpt(patch, key);
        } else if (key == "shiftDurationMs") {
            ShiftDurationMs = J::N(patch, key);
        } else if (key == "launchRpm") {
            LaunchRpm = J::N(patch, key);
        } else if (key == "lastShiftAt") {
            LastShiftAt = J::N(patch, key);
        } else {
            const auto known = std::ranges::find(Extras, key, &std::pair<Text, JsonValue>::first);
            if (known == Extras.end())
                Extras.emplace_back(key, value.DeepClone());
            else
                known->second = value.DeepClone();
        }
    }
}

JsonValue AutomaticTransmissionState::ToJson() const {
    MemberWriter member;
    member("mode", Mode);
    member("upshiftRpm", UpshiftRpm);
    member("downshiftRpm", DownshiftRpm);
    member("shiftDurationMs", ShiftDurationMs);
    member("launchRpm", LaunchRpm);
    member("lastShiftAt", LastShiftAt);
    for (const auto& [key, value] : Extras) member.Object.Set(key, value.DeepClone());
    return member.Object;
}

}  // namespace Torvane::Physics
