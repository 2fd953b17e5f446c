#pragma once

#include <cstdint>
#include <string_view>

#include "base/Utf16.h"

namespace Torvane::Physics {

/// White space on which number texts and ECMAScript trimming agree.
constexpr bool IsCommonWhiteSpace(std::uint32_t c) {
    return (c >= 9 && c <= 13) || c == 0x20 || c == 0xA0 || c == 0x1680 || (c >= 0x2000 && c <= 0x200A) || c == 0x2028 ||
           c == 0x2029 || c == 0x202F || c == 0x205F || c == 0x3000;
}

/// Cuts characters at both ends of a UTF-8 text. White space lies below U+10000, in at most three bytes.
template <class IsSpace>
std::string_view TrimWhiteSpace(std::string_view s, IsSpace isSpace) {
    const auto at = [&](std::size_t i, std::size_t length) -> std::uint32_t {
        const auto byte = [&](std::size_t k) { return static_cast<std::uint32_t>(static_cast<unsigned char>(s[i + k])); };
        if (length == 1) return byte(0);
        if (length == 2) return (byte(0) & 0x1F) << 6 | (byte(1) & 0x3F);
        if (length == 3) return (byte(0) & 0xF) << 12 | (byte(1) & 0x3F) << 6 | (byte(2) & 0x3F);
        return 0;
    };
    while (!s.empty()) {
        const std::size_t length = Utf8SequenceLength(static_cast<unsigned char>(s[0]));
        if (length > s.size() || !isSpace(at(0, length))) break;
        s.remove_prefix(length);
    }
    while (!s.empty()) {
        std::size_t start = s.size() - 1;
        while (start > 0 && (static_cast<unsigned char>(s[start]) & 0xC0) == 0x80) --start;
        if (Utf8SequenceLength(static_cast<unsigned char>(s[start])) != s.size() - start || !isSpace(at(start, s.size() - start)))
            break;
        s.remove_suffix(s.size() - start);
    }
    return s;
}

}  // namespace Torvane::Physics
