#include "ui/drive/TouchGestureRecognizer.h"

namespace Torvane::UI {

void TouchGestureRecognizer::Process(std::span<const TouchSample> samples, double time) {
    Orbit = Pan = {};
    Zoom = 1;
    Reset = false;
    for (Finger& finger : _fingers) finger.Seen = finger.Fresh = false;

    for (const TouchSample& sample : samples) {
        const int index = IndexOf(sample.FingerId);
        if (index >= 0)
            Follow(index, sample, time);
        else if (sample.Phase == Platform::TouchPhase::Began)
            Add(sample, time);
    }
    for (int i = _count - 1; i >= 0; --i)
        if (!_fingers[i].Seen) Lift(i, time, false);

    const auto& [a, b] = _fingers;
    if (_count == 1 && !a.Fresh) Orbit = a.Position - a.Previous;
    if (_count == 2 && !a.Fresh && !b.Fresh) {
        const float before = (a.Previous - b.Previous).Length(), now = (a.Position - b.Position).Length();
        if (before > MinPinchDistance && now > MinPinchDistance) Zoom = before / now;
        Pan = (a.Position + b.Position - a.Previous - b.Previous) * 0.5f;
    }
    for (Finger& finger : _fingers) finger.Previous = finger.Position;
}

void TouchGestureRecognizer::Cancel() {
    _count = 0;
    _twoFingers = false;
    Orbit = Pan = {};
    Zoom = 1;
    Reset = false;
}

int TouchGestureRecognizer::IndexOf(int fingerId) const {
    for (int i = 0; i < _count; ++i)
        if (_fingers[i].Id == fingerId) return i;
    return -1;
}

void TouchGestureRecognizer::Follow(int index, const TouchSample& sample, double time) {
    using enum Platform::TouchPhase;
    Finger& finger = _fingers[index];
    finger.Seen = true;
    finger.Position = sample.Position;
    if (sample.Phase == Began) {
        // Its end was never told.
        finger.Previous = sample.Position;
        finger.Fresh = true;
    } else if (sample.Phase == Ended || sample.Phase == Cancelled) {
        Lift(index, time, sample.Phase == Ended);
    }
}

void TouchGestureRecognizer::Add(const TouchSample& sample, double time) {
    if (_count == MaxFingers) return;
    const auto& accepts = _count == 0 ? StartsGesture : JoinsGesture;
    if (accepts && !accepts(sample.Position)) return;
    _twoFingers = _count == 1;
    _fingers[_count++] = {sample.FingerId, sample.Position, sample.Position, sample.Position, time, true, true};
}

void TouchGestureRecognizer::Lift(int index, double time, bool ended) {
    const Finger lifted = _fingers[index];
    if (index == 0) _fingers[0] = _fingers[1];
    if (--_count > 0) {
        // The view must not jump to the finger that stays.
        _fingers[0].Previous = _fingers[0].Position;
        _fingers[0].Fresh = true;
        return;
    }
    if (ended && !_twoFingers) TakeTap(lifted, time);
    _twoFingers = false;
}

void TouchGestureRecognizer::TakeTap(const Finger& finger, double time) {
    if (time - finger.DownTime > TapMaxSeconds || (finger.Position - finger.DownPosition).Length() > TapMaxMove) return;
    Reset = time - _lastTapTime <= DoubleTapSeconds && (finger.Position - _lastTap).Length() <= DoubleTapMaxDistance;
    // A third tap begins a new pair.
    _lastTapTime = Reset ? -10 : time;
    _lastTap = finger.Position;
}

}  // namespace Torvane::UI
