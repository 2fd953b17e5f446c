#include "ui/kit/ValueSlider.h"

#include "base/Rounding.h"

namespace Torvane::UI {

ValueSlider::ValueSlider(float max) : Element("slider"), _parts(*this), _max(max) {
    On(EventType::PointerDown, [this](UiEvent& event) {
        if (!IsFree()) return;
        event.Stop();
        CapturePointer(event.PointerId, true);
        Begin(event.PointerId, event.LocalPosition.X);
    });
    On(EventType::PointerMove, [this](UiEvent& event) {
        if (event.PointerId == _pointerId) Follow(event.LocalPosition.X);
    });
    for (const EventType end : {EventType::PointerUp, EventType::CaptureLost})
        On(end, [this](UiEvent& event) {
            if (event.PointerId == _pointerId) End();
        });
    On(EventType::GeometryChanged, [this](UiEvent&) { Arrange(); });
    Arrange();
}

void ValueSlider::SetValue(float value) {
    value = std::clamp(value, 0.0f, _max);
    if (value == _value) return;
    _value = value;
    Arrange();
}

bool ValueSlider::TouchBegan(int finger, Point position) {
    if (!IsFree()) return false;
    Begin(finger + TouchControlRouter::FingerKeyBase, ToLocal(position).X);
    return true;
}

void ValueSlider::TouchMoved(int finger, Point position) {
    if (finger + TouchControlRouter::FingerKeyBase == _pointerId) Follow(ToLocal(position).X);
}

void ValueSlider::TouchEnded(int finger, Point, bool) {
    if (finger + TouchControlRouter::FingerKeyBase == _pointerId) End();
}

void ValueSlider::Begin(int key, float x) {
    _pointerId = key;
    HeldChanged(true);
    Follow(x);
}

void ValueSlider::Follow(float x) {
    const float value = static_cast<float>(RoundHalfEven(_parts.FractionAt(x) * _max));
    if (value == _value) return;
    SetValue(value);
    Changed(_value);
}

void ValueSlider::End() {
    const int key = std::exchange(_pointerId, -1);
    if (!TouchControlRouter::IsFingerKey(key) && HasPointerCapture(key)) ReleasePointer(key);
    HeldChanged(false);
}

}  // namespace Torvane::UI
