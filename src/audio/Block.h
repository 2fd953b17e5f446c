#pragma once

#include <array>

namespace Torvane::Audio {

/// Voices and layers render at most so many samples at once, so that controls and events stay current to about a
/// millisecond.
inline constexpr int SubBlock = 64;
using Block = std::array<float, SubBlock>;

}  // namespace Torvane::Audio
