#pragma once

#include <string_view>

#include "base/Event.h"
#include "ui/kit/TouchControlRouter.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// The app's one button. It tells the whole life of a press, and can be held by a pointer or by a routed finger.
class PressButton : public Element, public IDeviceTouchControl {
public:
    /// The variant "primary" is the class "btn--primary".
    explicit PressButton(const Text& text, std::string_view variant = {}, std::string_view extraClasses = {});

    Platform::Label& Label;

    Event<> Pressed;
    /// True when it was let go inside; Clicked then follows.
    Event<bool> Released;
    Event<> Clicked;
    /// How far the press is from where it began, in points.
    Event<float> Dragged;

    const Text& GetText() const { return Label.GetText(); }
    void SetText(const Text& text) { Label.SetText(text); }
    void SetInteractable(bool interactable) { SetEnabled(interactable); }
    void SetOn(bool on) { SetClass("is-on", on); }
    bool IsHeld() const { return _pointerId >= 0; }
    /// Ends a hold without a click.
    void Cancel();

    bool TouchBegan(int finger, Point position) override;
    void TouchMoved(int finger, Point position) override;
    void TouchEnded(int finger, Point position, bool cancelled) override;

private:
    bool IsFree() const { return !IsHeld() && IsEnabledInHierarchy(); }
    void Begin(int key, Point position);
    void End(bool inside);

    int _pointerId = -1;
    Point _downPosition;
};

/// A button that fills while it is held. Its owner measures the time.
class HoldButton : public PressButton {
public:
    explicit HoldButton(const Text& text, std::string_view variant = {}, std::string_view extraClasses = {});
    /// Fills the button so far, 0 to 1.
    void SetProgress(float value);

private:
    Element& _fill;
    float _progress = -1;
};

}  // namespace Torvane::UI
