#pragma once

#include <unordered_map>

#include "base/Text.h"

namespace Torvane::UI {

using TextMap = std::unordered_map<Text, Text, TextHash, std::equal_to<>>;

/// The invented names that the app shows in place of real makers and models.
struct EngineNicknames {
    /// The nickname of a built-in engine, by its id.
    static const TextMap Builtin;
    /// The whole nickname of an engine of the library, by its record's id.
    static const TextMap Records;
    /// The nickname of a maker, by its word in small letters.
    static const TextMap Brands;
    /// What follows the maker's nickname, by the record's id.
    static const TextMap ModelKeywords;
};

}  // namespace Torvane::UI
