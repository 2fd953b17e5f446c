#pragma once

#include <unordered_map>

#include "base/Text.h"

namespace Torvane::UI {

using TextMap = std::unordered_map<Text, Text, TextHash, std::equal_to<>>;

/// The invented names that the app shows in place of real makers and models.
struct EngineNicknames {
    /// By the id of a built-in engine.
    static const TextMap Builtin;
    /// By the id of a record of the engine library: the whole name.
    static const TextMap Records;
    /// By the maker's word in small letters.
    static const TextMap Brands;
    /// By the id of a record: what follows the maker's nickname.
    static const TextMap ModelKeywords;
};

}  // namespace Torvane::UI
