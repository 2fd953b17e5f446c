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

std::optional<AudioEventData> AudioEventData::TryConvert(const Physics::SimEvent& event) {
    using Physics::SimEventType;
    const auto narrow = [](double v) { return static_cast<float>(v); };
    AudioEventData data{.SimTimeMs = event.SimTime, .Session = event.Session};
    switch (event.Type) {
        case SimEventType::EngineState:
            data.Kind = AudioEventKind::EngineState;
            data.State = event.State;
            break;
        case SimEventType::StarterRpm:
            data.Kind = AudioEventKind::StarterRpm;
            data.Value = narrow(event.Rpm);
            break;
        case SimEventType::CloseEngine:
            data.Kind = AudioEventKind::CloseEngine;
            data.Value = narrow(event.DelayMs);
            break;
        case SimEventType::Burst:
            data.Kind = AudioEventKind::Burst;
            data.Value = narrow(event.Volume);
            data.Energy = narrow(event.Model ? event.Model->Energy : std::min(1.4, 0.8 * event.Volume));
            if (!event.Model) break;
            data.HasModel = true;
            data.Temperature = narrow(event.Model->Temperature);
            data.PipeTemperature = narrow(event.Model->PipeTemperature);
            data.Oxygen = narrow(event.Model->Oxygen);
            data.ResidualFuelMg = narrow(event.Model->ResidualFuelMg);
            data.Intent = IntentOf(event.Model->Kind);
            break;
        case SimEventType::Blowoff:
            data.Kind = AudioEventKind::Blowoff;
            data.Value = narrow(event.Energy);
            data.Flag = event.Reason == "shift";
            break;
        case SimEventType::Limiter:
            data.Kind = AudioEventKind::Limiter;
            data.Flag = event.WithGearPrompt;
            break;
        case SimEventType::LimiterCut: data.Kind = AudioEventKind::LimiterCut; break;
        case SimEventType::ShiftJolt:
            data.Kind = AudioEventKind::ShiftJolt;
            data.Direction = event.Direction;
            break;
        case SimEventType::Gear:
            data.Kind = AudioEventKind::Gear;
            data.Value = narrow(event.Gear);
            data.Energy = narrow(event.PreviousGear);
            break;
        case SimEventType::Failure: data.Kind = AudioEventKind::Failure; break;
        case SimEventType::Status:
        case SimEventType::Controls:
        case SimEventType::Challenge: return std::nullopt;
    }
    return data;
}

}  // namespace Torvane::Audio
