#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <vector>

#include "audio/AudioMath.h"

namespace Torvane::Audio {

/// Remembers the last samples and reads between them.
class DelayLine {
public:
    explicit DelayLine(std::uint32_t minLength)
        : _samples(std::bit_ceil(minLength + 4)), _mask(static_cast<std::uint32_t>(_samples.size()) - 1) {}

    /// The longest delay, in samples.
    std::uint32_t Capacity() const { return _mask - 3; }
    void Write(float x) {
        _samples[_write] = x;
        _write = (_write + 1) & _mask;
    }
    /// A delay of 1 is the sample written last.
    float Read(float delay) const {
        const float d = AudioMath::Clamp(delay, 1, static_cast<float>(Capacity()));
        const auto i = static_cast<std::uint32_t>(d);
        const float newer = _samples[(_write - i) & _mask];
        const float older = _samples[(_write - i - 1) & _mask];
        return newer + (d - static_cast<float>(i)) * (older - newer);
    }
    void Clear() { std::fill(_samples.begin(), _samples.end(), 0.0f); }

private:
    std::vector<float> _samples;
    std::uint32_t _mask;
    std::uint32_t _write = 0;
};

}  // namespace Torvane::Audio
