#pragma once

#include <deque>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "base/Text.h"

namespace Torvane {

/// A map from texts that is walked in the order in which its keys were first set. A replaced value keeps its
/// place, and a value stays where it is in memory as long as the map lives.
template <class T>
class TextMap {
public:
    using Entry = std::pair<const Text, T>;

    /// Null when the key is absent.
    T* Find(std::string_view key) {
        const auto found = _places.find(key);
        return found == _places.end() ? nullptr : &_entries[found->second].second;
    }
    const T* Find(std::string_view key) const { return const_cast<TextMap*>(this)->Find(key); }
    bool Has(std::string_view key) const { return _places.contains(key); }

    /// Throws when the key is absent.
    T& At(std::string_view key) {
        if (T* value = Find(key)) return *value;
        throw std::out_of_range("no entry " + std::string(key));
    }
    const T& At(std::string_view key) const { return const_cast<TextMap*>(this)->At(key); }

    T& Set(const Text& key, T value) {
        if (T* old = Find(key)) return *old = std::move(value);
        _entries.emplace_back(key, std::move(value));
        _places.emplace(key, _entries.size() - 1);
        return _entries.back().second;
    }

    std::size_t Size() const { return _entries.size(); }
    auto begin() { return _entries.begin(); }
    auto end() { return _entries.end(); }
    auto begin() const { return _entries.begin(); }
    auto end() const { return _entries.end(); }

private:
    std::deque<Entry> _entries;
    std::unordered_map<Text, std::size_t, TextHash, std::equal_to<>> _places;
};

}  // namespace Torvane
