#include "tuning/catalogue/NameLists.h"

namespace Torvane::Tuning {

void NameLists::ReadNames(const Physics::JsonValue& tables) {
    const auto set = [&](const char* key) {
        const std::vector<Text> names = Strings(tables[key]);
        return TextSet(names.begin(), names.end());
    };
    ReinforcementKeys = Strings(tables["reinforcementKeys"]);
    DurabilityComponentKeys = Strings(tables["durabilityComponentKeys"]);
    Outputs = PresetControlIds = Strings(tables["outputs"]);
    std::erase(PresetControlIds, "throttle");
    BridgeControlIds = Strings(tables["bridgeControlIds"]);
    AcousticSceneIds = Strings(tables["acousticSceneIds"]);
    ListeningProfileIds = Strings(tables["listeningProfileIds"]);
    ProfileAffectingBuildKeys = set("profileAffectingBuildKeys");
    AutomaticTransmissionKeys = set("automaticTransmissionKeys");
}

std::vector<Text> NameLists::Strings(const Physics::JsonValue& array) {
    std::vector<Text> texts;
    for (const Physics::JsonValue& item : array.Items()) texts.push_back(item.String());
    return texts;
}

}  // namespace Torvane::Tuning
