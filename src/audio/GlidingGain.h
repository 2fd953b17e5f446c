#pragma once

namespace Torvane::Audio {

/// A gain that reaches each new value in the course of one block: a step would be heard as a click.
class GlidingGain {
public:
    /// Sets the gain that the next block, of n samples, ends with.
    void GlideTo(float gain, int n) {
        _from = _to;
        _to = gain;
        _step = (_to - _from) / static_cast<float>(n);
    }
    /// The gain at a sample of the block.
    float At(int i) const { return _from + _step * static_cast<float>(i + 1); }

private:
    float _from = 1, _to = 1, _step = 0;
};

}  // namespace Torvane::Audio
