#pragma once

#include "base/Event.h"
#include "ui/kit/SliderParts.h"
#include "ui/kit/TouchControlRouter.h"

namespace Torvane::UI {

/// A slider for whole numbers from 0, which jumps to where it is touched. A pointer or a routed finger holds it.
class ValueSlider : public Element, public IDeviceTouchControl {
public:
    explicit ValueSlider(float max);

    Event<float> Changed;
    Event<bool> HeldChanged;

    float Value() const { return _value; }
    /// Tells nobody.
    void SetValue(float value);
    bool IsHeld() const { return _pointerId >= 0; }

    bool TouchBegan(int finger, Point position) override;
    void TouchMoved(int finger, Point position) override;
    void TouchEnded(int finger, Point position, bool cancelled) override;

private:
    bool IsFree() const { return !IsHeld() && IsEnabledInHierarchy(); }
    void Begin(int key, float x);
    void Follow(float x);
    void End();
    void Arrange() { _parts.Show(_max > 0 ? _value / _max : 0); }

    SliderParts _parts;
    const float _max;
    float _value = 0;
    int _pointerId = -1;
};

}  // namespace Torvane::UI
