#include "ui/kit/PressButton.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace Torvane::UI {

PressButton::PressButton(const Text& text, std::string_view variant, std::string_view extraClasses)
    : Element("btn"), Label(Ui::Text(text, "btn__label", *this)) {
    if (!variant.empty()) AddClass("btn--" + std::string(variant));
    Ui::AddClasses(*this, extraClasses);
    On(EventType::PointerDown, [this](UiEvent& event) {
        if (!IsFree() || (event.Kind == Platform::PointerKind::Mouse && event.Button != 0)) return;
        event.Stop();
        CapturePointer(event.PointerId);
        Begin(event.PointerId, event.Position);
    });
    On(EventType::PointerMove, [this](UiEvent& event) {
        if (event.PointerId == _pointerId) Dragged((event.Position - _downPosition).Length());
    });
    On(EventType::PointerUp, [this](UiEvent& event) {
        if (event.PointerId != _pointerId) return;
        event.Stop();
        End(ContainsLocal(event.LocalPosition));
    });
    for (const EventType lost : {EventType::PointerCancel, EventType::CaptureLost})
        On(lost, [this](UiEvent& event) {
            if (event.PointerId == _pointerId) End(false);
        });
}

void PressButton::Cancel() {
    if (IsHeld()) End(false);
}

bool PressButton::TouchBegan(int finger, Point position) {
    if (!IsFree()) return false;
    Begin(finger + TouchControlRouter::FingerKeyBase, position);
    return true;
}

void PressButton::TouchMoved(int finger, Point position) {
    if (finger + TouchControlRouter::FingerKeyBase == _pointerId) Dragged((position - _downPosition).Length());
}

void PressButton::TouchEnded(int finger, Point position, bool cancelled) {
    if (finger + TouchControlRouter::FingerKeyBase == _pointerId) End(!cancelled && ContainsLocal(ToLocal(position)));
}

void PressButton::Begin(int key, Point position) {
    _pointerId = key;
    _downPosition = position;
    AddClass("is-pressed");
    Pressed();
}

void PressButton::End(bool inside) {
    // A handler may take the button out of the tree.
    const std::shared_ptr<Element> self = shared_from_this();
    const int key = std::exchange(_pointerId, -1);
    if (!TouchControlRouter::IsFingerKey(key) && HasPointerCapture(key)) ReleasePointer(key);
    RemoveClass("is-pressed");
    Released(inside);
    if (inside) Clicked();
}

HoldButton::HoldButton(const Text& text, std::string_view variant, std::string_view extraClasses)
    : PressButton(text, variant, extraClasses), _fill(Ui::Box("btn__progress", *this)) {
    AddClass("btn--hold");
    _fill.Pickable = false;
    _fill.SendToBack();
    SetProgress(0);
}

void HoldButton::SetProgress(float value) {
    constexpr float Visible = 0.004f;
    value = std::clamp(value, 0.0f, 1.0f);
    if (std::fabs(value - _progress) < Visible) return;
    _progress = value;
    _fill.SetScale(value, 1);
}

}  // namespace Torvane::UI
