#pragma once

#include <string_view>
#include <vector>

#include "audio/AudioBank.h"

namespace Torvane::SampleBanks {

/// The bank file of one cycle library.
struct Library {
    int SampleRate;
    std::vector<Audio::AudioBank::ClipSource> Clips;
};

/// Engine cycles from idle to redline at three loads, computed from the gas that leaves the cylinders: "v8" (two uneven
/// banks), "v10", "i4" and "diesel".
Library MakeCycles(std::string_view name);

}  // namespace Torvane::SampleBanks
