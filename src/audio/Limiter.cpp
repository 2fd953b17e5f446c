#include "audio/Limiter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "audio/AudioMath.h"

namespace Torvane::Audio {

Limiter::Limiter(float fs)
    : _ahead(std::max<std::size_t>(16, static_cast<std::size_t>(fs * 0.0015f))), _release(std::exp(-1 / (0.08f * fs))) {}

// At the new sample and at three places between the two before it.
float Limiter::History::Peak(float x) {
    const float half = (9 * (X1 + X2) - X3 - x) / 16;
    const float early = (105 * X2 + 35 * X1 - 7 * X3 - 5 * x) / 128;
    const float late = (35 * X2 + 105 * X1 - 5 * X3 - 7 * x) / 128;
    X3 = X2;
    X2 = X1;
    X1 = x;
    return std::max({std::fabs(x), std::fabs(half), std::fabs(early), std::fabs(late)});
}

// Down along a straight line that arrives together with the peak, up again slowly.
void Limiter::Follow(float needed) {
    const bool falls = _gain > _target + 1e-7f;
    if (_target > needed) {
        const float step = (needed - _gain) / static_cast<float>(_ahead.size() - 2);
        _step = falls ? std::min(_step, step) : step;
        _target = needed;
    }
    if (needed < 1) _hold = LookAhead();

    if (_gain > _target + 1e-7f) {
        _gain = std::max(_target, _gain + _step);
        return;
    }
    if (_hold > 0) _hold--;
    if (_hold == 0) {
        _target = 1 - (1 - _target) * _release;
        _gain = std::min(_target, 1 - (1 - _gain) * _release);
    }
}

Limiter::Frame Limiter::Process(const Frame& in, float ceiling) {
    const float peak = std::max(_left.Peak(in.L), _right.Peak(in.R));
    Follow(peak > ceiling ? ceiling / peak : 1);
    const Frame due = std::exchange(_ahead[_position], in);
    _position = (_position + 1) % _ahead.size();
    return {AudioMath::Clamp(due.L * _gain, -ceiling, ceiling), AudioMath::Clamp(due.R * _gain, -ceiling, ceiling),
            due.Pops * _gain};
}

}  // namespace Torvane::Audio
