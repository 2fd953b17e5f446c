#pragma once

#include <array>
#include <functional>
#include <span>

#include "ui/kit/TouchControlRouter.h"

namespace Torvane::UI {

/// Makes camera movements of the fingers on a 3D view: one turns, two zoom and shift, a double tap resets. Positions are
/// points of the panel, times are seconds.
class TouchGestureRecognizer {
public:
    // Absent, every finger may.
    std::function<bool(Platform::Point)> StartsGesture;
    /// A second finger.
    std::function<bool(Platform::Point)> JoinsGesture;

    static constexpr int MaxFingers = 2;
    double TapMaxSeconds = 0.3;
    float TapMaxMove = 12;
    /// The longest time between the ends of both taps of a double tap.
    double DoubleTapSeconds = 0.38;
    float DoubleTapMaxDistance = 48;
    /// Fingers closer than this don't zoom.
    float MinPinchDistance = 8;

    /// Once a frame, with all touches of the device.
    void Process(std::span<const TouchSample> samples, double time);
    /// Forgets the fingers on the view.
    void Cancel();

    // What the last frame came to
    Platform::Point Orbit;
    /// The factor of the distance: below 1 while the fingers spread.
    float Zoom = 1;
    Platform::Point Pan;
    bool Reset = false;

    bool Active() const { return _count > 0; }
    int FingerCount() const { return _count; }
    bool Owns(int fingerId) const { return IndexOf(fingerId) >= 0; }

private:
    struct Finger {
        int Id = 0;
        Platform::Point Position, Previous, DownPosition;
        double DownTime = 0;
        bool Seen = false;
        /// Just came down, or just became the only one: it moves nothing in this frame.
        bool Fresh = false;
    };

    int IndexOf(int fingerId) const;
    void Follow(int index, const TouchSample& sample, double time);
    void Add(const TouchSample& sample, double time);
    void Lift(int index, double time, bool ended);
    void TakeTap(const Finger& finger, double time);

    /// The fingers in the order in which they came.
    std::array<Finger, MaxFingers> _fingers;
    int _count = 0;
    /// Two fingers took part: their end is no tap.
    bool _twoFingers = false;
    double _lastTapTime = -10;
    Platform::Point _lastTap;
};

}  // namespace Torvane::UI
