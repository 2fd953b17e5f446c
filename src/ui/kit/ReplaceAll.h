#pragma once

#include <string>
#include <string_view>

#include "base/Text.h"

namespace Torvane::UI {

/// Every occurrence of each pair's first text becomes its second, pair by pair. A text without any comes back as it is.
template <class Pairs>
Text ReplaceAll(const Text& text, const Pairs& pairs) {
    std::string changed;
    std::string_view current = text;
    for (const auto& [wanted, replacement] : pairs) {
        const std::string_view phrase = wanted, words = replacement;
        std::size_t at = current.find(phrase);
        if (at == std::string_view::npos) continue;
        if (changed.empty()) changed = current;
        for (; at != std::string::npos; at = changed.find(phrase, at + words.size())) changed.replace(at, phrase.size(), words);
        current = changed;
    }
    return changed.empty() ? text : Text(changed);
}

}  // namespace Torvane::UI
