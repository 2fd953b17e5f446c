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

/// Records by name, listed in the order in which the names were first entered. A record keeps its address for
/// as long as the map lives.
template <class T>
class OrderedMap {
public:
    struct Entry {
        Text Key;
        T Value;
    };

    /// The value with this key; null when there is none.
    T* Find(std::string_view key) { return const_cast<T*>(std::as_const(*this).Find(key)); }
    const T* Find(std::string_view key) const {
        const auto found = _places.find(key);
        return found == _places.end() ? nullptr : &_entries[found->second].Value;
    }
    /// Throws when there is none.
    T& At(std::string_view key) { return const_cast<T&>(std::as_const(*this).At(key)); }
    const T& At(std::string_view key) const {
        if (const T* value = Find(key)) return *value;
        throw std::out_of_range("No entry: " + std::string(key));
    }
    bool Has(std::string_view key) const { return Find(key) != nullptr; }
    std::size_t Count() const { return _entries.size(); }

    /// A new name goes to the end, a known one keeps its place and its record's address.
    T& Set(const Text& key, T value) {
        if (T* known = Find(key)) return *known = std::move(value);
        _places.emplace(key, _entries.size());
        return _entries.emplace_back(Entry{key, std::move(value)}).Value;
    }

    auto begin() { return _entries.begin(); }
    auto end() { return _entries.end(); }
    auto begin() const { return _entries.begin(); }
    auto end() const { return _entries.end(); }

private:
    std::deque<Entry> _entries;
    std::unordered_map<Text, std::size_t, TextHash, std::equal_to<>> _places;
};

}  // namespace Torvane
