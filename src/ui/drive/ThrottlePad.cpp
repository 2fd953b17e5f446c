#include "ui/drive/ThrottlePad.h"

#include <algorithm>
#include <cmath>

namespace Torvane::UI {

ThrottlePad::ThrottlePad(DriveController& controller) : Element("throttle-pad"), _controller(controller) {
    _fill = &Ui::Layer("throttle-pad__fill", *this);
    Element& copy = Ui::Layer("throttle-pad__copy", *this);
    Ui::Text("节气门 · 上推加速", "throttle-pad__label", copy);
    _percent = &copy.Make<NumberLabel>("%", "throttle-pad__value");

    On(EventType::PointerDown, [this](UiEvent& event) {
        if (IsHeld() || event.Button != 0) return;
        event.Stop();
        // Up and down is the pad's own movement: no page scrolls with it.
        if (Begin(event.PointerId, event.LocalPosition.Y)) CapturePointer(event.PointerId, true);
    });
    On(EventType::PointerMove, [this](UiEvent& event) {
        if (event.PointerId == _key) Follow(event.LocalPosition.Y);
    });
    for (const EventType end : {EventType::PointerUp, EventType::PointerCancel, EventType::CaptureLost})
        On(end, [this](UiEvent& event) {
            if (event.PointerId == _key) End();
        });
}

bool ThrottlePad::TouchBegan(int finger, Point position) {
    return !IsHeld() && Begin(finger + TouchControlRouter::FingerKeyBase, ToLocal(position).Y);
}

void ThrottlePad::TouchMoved(int finger, Point position) {
    if (finger + TouchControlRouter::FingerKeyBase == _key) Follow(ToLocal(position).Y);
}

void ThrottlePad::TouchEnded(int finger, Point, bool) {
    if (finger + TouchControlRouter::FingerKeyBase == _key) End();
}

bool ThrottlePad::Begin(int key, float y) {
    if (!_controller.ThrottleActive()) {
        _justDenied = true;
        AddClass("is-denied");
        return false;
    }
    _key = key;
    _controller.PointerThrottle(true);
    AddClass("is-active");
    Follow(y);
    return true;
}

void ThrottlePad::Follow(float y) {
    if (!_controller.ThrottleActive()) {
        End();
        return;
    }
    const float fromTop = std::clamp(y / std::max(1.0f, Height()), 0.0f, 1.0f);
    _controller.SetThrottleFromPointer((1 - fromTop) * 100);
}

void ThrottlePad::End() {
    if (!IsHeld()) return;
    const int key = std::exchange(_key, -1);
    if (!TouchControlRouter::IsFingerKey(key) && HasPointerCapture(key)) ReleasePointer(key);
    RemoveClass("is-active");
    _controller.ReleasePointerThrottle(true);
}

void ThrottlePad::Tick() {
    if (!_controller.ThrottleActive()) End();
    constexpr float Visible = 0.002f;
    const float fill = static_cast<float>(_controller.Throttle() / 100);
    if (std::fabs(fill - _shownFill) <= Visible) return;
    _shownFill = fill;
    _fill->SetTranslate(0, Percent(100 - 100 * fill));
}

void ThrottlePad::Refresh() {
    if (!std::exchange(_justDenied, false)) RemoveClass("is-denied");
    _percent->SetValue(_controller.Throttle());
}

}  // namespace Torvane::UI
