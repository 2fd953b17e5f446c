#pragma once

#include <unordered_set>
#include <vector>

#include "base/Text.h"
#include "physics/values/JsonValue.h"

namespace Torvane::Tuning {

using TextSet = std::unordered_set<Text, TextHash, std::equal_to<>>;

/// Which parts, controls and places there are: the lists of names in the tuning tables.
struct NameLists {
    std::vector<Text> ReinforcementKeys;
    std::vector<Text> DurabilityComponentKeys;
    std::vector<Text> Outputs;
    /// The outputs without "throttle": what a saved tune holds.
    std::vector<Text> PresetControlIds;
    std::vector<Text> BridgeControlIds;
    std::vector<Text> AcousticSceneIds;
    std::vector<Text> ListeningProfileIds;
    TextSet ProfileAffectingBuildKeys;
    TextSet AutomaticTransmissionKeys;

    void ReadNames(const Physics::JsonValue& tables);
    static std::vector<Text> Strings(const Physics::JsonValue& array);
};

}  // namespace Torvane::Tuning
