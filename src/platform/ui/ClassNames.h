#pragma once

#include <cstdint>
#include <string_view>

namespace Torvane::Platform {

/// Style classes as small numbers, given in the order in which their names are first met. Main thread only.
using ClassId = std::uint32_t;

ClassId ClassIdOf(std::string_view name);
std::string_view ClassNameOf(ClassId id);
/// One of 64 bits: sets of classes without a common bit have no common class.
constexpr std::uint64_t ClassBit(ClassId id) { return std::uint64_t{1} << (id * 0x9E3779B9u >> 26); }

/// Calls the function with each name of a list separated by spaces.
template <class F>
void ForEachClass(std::string_view names, F&& call) {
    while (!names.empty()) {
        const std::size_t end = names.find(' ');
        const std::string_view name = names.substr(0, end);
        if (!name.empty()) call(name);
        if (end == std::string_view::npos) break;
        names.remove_prefix(end + 1);
    }
}

}  // namespace Torvane::Platform
