#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/Text.h"

namespace Torvane::Physics {

/// A canonical decimal integer below 2^32 - 1, which ECMAScript takes as an array index.
inline bool IsArrayIndex(std::string_view k, std::uint32_t& index) {
    index = 0;
    if (k.empty() || k.size() > 10 || (k[0] == '0' && k.size() > 1)) return false;
    std::uint64_t value = 0;
    for (const char c : k) {
        if (c < '0' || c > '9') return false;
        value = value * 10 + static_cast<std::uint64_t>(c - '0');
    }
    if (value >= 4294967295u) return false;
    index = static_cast<std::uint32_t>(value);
    return true;
}

/// Shared records by name, listed like the properties of an ECMAScript object: array indices first, by value,
/// then the other keys in the order in which they were first set.
template <class T>
class JsKeyedMap {
public:
    /// The record with this key; null when the key is absent.
    std::shared_ptr<T> Get(std::string_view key) const {
        const auto found = _map.find(key);
        return found == _map.end() ? nullptr : found->second;
    }
    void Set(Text key, std::shared_ptr<T> value) {
        const auto [entry, added] = _map.insert_or_assign(key, std::move(value));
        if (added) _keys.push_back(std::move(key));
    }
    void Clear() {
        _keys.clear();
        _map.clear();
    }
    std::size_t Count() const { return _keys.size(); }

    std::vector<std::pair<Text, std::shared_ptr<T>>> InJsOrder() const {
        std::vector<std::pair<std::uint64_t, const Text*>> order;
        for (const Text& key : _keys) {
            std::uint32_t index = 0;
            order.emplace_back(IsArrayIndex(key, index) ? index : std::uint64_t{1} << 32, &key);
        }
        std::stable_sort(order.begin(), order.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
        std::vector<std::pair<Text, std::shared_ptr<T>>> result;
        for (const auto& [index, key] : order) result.emplace_back(*key, _map.at(*key));
        return result;
    }

private:
    std::vector<Text> _keys;
    std::unordered_map<Text, std::shared_ptr<T>, TextHash, std::equal_to<>> _map;
};

}  // namespace Torvane::Physics
