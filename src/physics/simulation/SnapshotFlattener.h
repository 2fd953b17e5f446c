#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "physics/values/JsonValue.h"

namespace Torvane::Physics {

/// Lists the plain values of a JSON tree with their paths, like "drivetrain.speedKph" or "cylinderStates[0].cyl". Null and
/// empty containers give nothing.
struct SnapshotFlattener {
    static std::vector<std::pair<std::string, JsonValue>> Flatten(const JsonValue& value);
    static std::map<std::string, JsonValue, std::less<>> FlattenToMap(const JsonValue& value);
};

}  // namespace Torvane::Physics
