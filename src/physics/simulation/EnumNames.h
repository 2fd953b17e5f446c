#pragma once

#include <array>
#include <cstddef>
#include <string_view>

#include "base/Text.h"

// An enumeration whose values have texts: a list of them in its order. The value behind the last one stands for every
// other text.
namespace Torvane::Physics {

template <class Kind, std::size_t N>
constexpr Kind ParseName(const std::array<Text, N>& names, std::string_view text) {
    std::size_t i = 0;
    while (i < N && names[i] != text) ++i;
    return static_cast<Kind>(i);
}

/// The name of a value; empty when it has none.
template <class Kind, std::size_t N>
Text NameOf(const std::array<Text, N>& names, Kind kind) {
    const std::size_t i = static_cast<std::size_t>(kind);
    return i < N ? names[i] : Text();
}

}  // namespace Torvane::Physics
