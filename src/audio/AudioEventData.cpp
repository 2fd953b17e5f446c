#include "audio/AudioEventData.h"

#include <algorithm>

namespace Torvane::Audio {

namespace {

BurstIntent IntentOf(std::string_view kind) {
    if (kind == "lift") return BurstIntent::Lift;
    if (kind == "downshift") return BurstIntent::Downshift;
    if (kind == "upshift") return BurstIntent::Upshift;
    if (kind == "startup") return BurstIntent::Startup;
    if (kind == "manual") return BurstIntent::Manual;
    return BurstIntent::Other;
}

}  // namespace

std::optional<AudioEventData> AudioEventData::Convert(const Physics::SimEvent& event) {
    AudioEventData data{.SimTimeMs = event.SimTime};
    switch (event.Type) {
        case Physics::SimEventType::Burst:
            data.Kind = AudioEventKind::Burst;
            data.HasModel = event.Model.has_value();
            data.Energy = static_cast<float>(event.Model ? event.Model->Energy : std::min(1.4, 0.8 * event.Volume));
            if (event.Model) data.Intent = IntentOf(event.Model->Kind);
            return data;
        case Physics::SimEventType::Blowoff:
            data.Kind = AudioEventKind::Blowoff;
            data.Energy = static_cast<float>(event.Energy);
            data.FromShift = event.Reason == "shift";
            return data;
        case Physics::SimEventType::LimiterCut: data.Kind = AudioEventKind::LimiterCut; return data;
        case Physics::SimEventType::ShiftJolt:
            data.Kind = AudioEventKind::ShiftJolt;
            data.Direction = event.Direction;
            return data;
        case Physics::SimEventType::Failure: data.Kind = AudioEventKind::Failure; return data;
        default: return std::nullopt;
    }
}

}  // namespace Torvane::Audio
