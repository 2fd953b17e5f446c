#pragma once

#include <cstdint>
#include <optional>

#include "physics/simulation/SimEvent.h"

namespace Torvane::Audio {

enum class AudioEventKind : std::uint8_t { Burst, Blowoff, LimiterCut, ShiftJolt, Failure };
/// What let unburnt fuel into the exhaust. Manual is a bang on request, without the simulation's model behind it.
enum class BurstIntent : std::uint8_t { Manual, Lift, Downshift, Upshift, Startup, Other };

/// A happening that can be heard.
struct AudioEventData {
    AudioEventKind Kind = AudioEventKind::Burst;
    double SimTimeMs = 0;
    float Energy = 0;                                                   ///< of Burst and Blowoff
    bool HasModel = false;                                              ///< the simulation lit this Burst
    BurstIntent Intent = BurstIntent::Manual;                           ///< of Burst
    bool FromShift = false;                                             ///< of Blowoff
    Physics::ShiftDirection Direction = Physics::ShiftDirection::None;  ///< of ShiftJolt

    /// None for an event without a sound of its own; state changes are heard from the frames.
    static std::optional<AudioEventData> Convert(const Physics::SimEvent& event);
};

}  // namespace Torvane::Audio
