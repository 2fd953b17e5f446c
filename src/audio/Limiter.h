#pragma once

#include <vector>

namespace Torvane::Audio {

/// Keeps the output under a ceiling, peaks between the samples included. It looks ahead, so its output is late by
/// 1.5 ms and its gain moves without a click.
class Limiter {
public:
    explicit Limiter(float fs);

    struct Frame {
        float L, R;
        float Pops;  ///< the share that pops have in both channels
    };
    /// Returns the frame that is due, with the gain applied.
    Frame Process(const Frame& in, float ceiling);
    float Gain() const { return _gain; }
    int LookAhead() const { return static_cast<int>(_ahead.size()); }

private:
    /// The last samples of a channel, newest first.
    struct History {
        float X1 = 0, X2 = 0, X3 = 0;

        float Peak(float x);
    };

    void Follow(float needed);

    std::vector<Frame> _ahead;
    std::size_t _position = 0;
    History _left, _right;
    const float _release;
    float _gain = 1, _target = 1, _step = 0;
    int _hold = 0;  // samples
};

}  // namespace Torvane::Audio
