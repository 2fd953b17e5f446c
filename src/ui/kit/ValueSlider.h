#pragma once

#include "ui/kit/Slider.h"

namespace Torvane::UI {

/// A slider for whole numbers from 0, which jumps to where it is touched.
class ValueSlider : public Slider {
public:
    explicit ValueSlider(float max);

    Event<float> Changed;

    float Value() const { return _value; }
    /// Tells nobody.
    void SetValue(float value);

    using Slider::Tick;

private:
    float Fraction() const override { return _max > 0 ? _value / _max : 0; }
    void Follow(float fraction) override;

    const float _max;
    float _value = 0;
};

}  // namespace Torvane::UI
