#pragma once

#include <cstdint>

namespace Torvane::Audio {

/// The generator of all noise and variation: the same seed always sounds the same.
class Rng {
public:
    constexpr explicit Rng(std::uint32_t seed) : _state(seed ? seed : 0x9E3779B9) {}

    constexpr std::uint32_t NextUInt() {
        _state ^= _state << 13;
        _state ^= _state >> 17;
        _state ^= _state << 5;
        return _state;
    }
    /// 0 to below 1.
    constexpr float Next() { return static_cast<float>(NextUInt() >> 8) * (1.0f / (1 << 24)); }
    /// -1 to below 1.
    constexpr float NextSigned() { return 2 * Next() - 1; }
    constexpr float Range(float lo, float hi) { return lo + (hi - lo) * Next(); }
    /// Draws nothing when there is no choice.
    constexpr std::int32_t Range(std::int32_t lo, std::int32_t hiExclusive) {
        if (hiExclusive <= lo) return lo;
        return lo + static_cast<std::int32_t>(NextUInt() % static_cast<std::uint32_t>(hiExclusive - lo));
    }
    /// Mean 0, variance 1, never beyond 3.47.
    constexpr float Gauss() {
        float sum = Next();
        for (int i = 0; i < 3; i++) sum += Next();
        return (sum - 2) * 1.7320508f;
    }

private:
    std::uint32_t _state;
};

}  // namespace Torvane::Audio
