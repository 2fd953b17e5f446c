#include "physics/simulation/SnapshotFlattener.h"

#include "physics/values/Js.h"

namespace Torvane::Physics {

namespace {

void Collect(const JsonValue& value, const std::string& path, std::vector<std::pair<std::string, JsonValue>>& found) {
    if (Js::IsNullish(value)) return;
    if (value.IsArray()) {
        for (std::size_t i = 0; i < value.Count(); ++i) Collect(value[i], path + "[" + std::to_string(i) + "]", found);
    } else if (value.IsObject()) {
        for (const auto& [key, member] : value.Properties())
            Collect(member, path.empty() ? key.Str() : path + "." + key.Str(), found);
    } else {
        found.emplace_back(path, value);
    }
}

}  // namespace

std::vector<std::pair<std::string, JsonValue>> SnapshotFlattener::Flatten(const JsonValue& value) {
    std::vector<std::pair<std::string, JsonValue>> found;
    Collect(value, "", found);
    return found;
}

std::map<std::string, JsonValue, std::less<>> SnapshotFlattener::FlattenToMap(const JsonValue& value) {
    std::map<std::string, JsonValue, std::less<>> map;
    for (auto& [path, leaf] : Flatten(value)) map.insert_or_assign(std::move(path), std::move(leaf));
    return map;
}

}  // namespace Torvane::Physics
