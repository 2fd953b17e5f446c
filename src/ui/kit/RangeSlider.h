#pragma once

#include "ui/kit/Slider.h"

namespace Torvane::UI {

/// A slider for numbers in steps. The mouse puts the knob where it presses; a finger has to take the knob.
class RangeSlider : public Slider {
public:
    /// A step of 0 is none.
    RangeSlider(double min, double max, double step);

    Event<double> Changed;

    double Value() const { return _value; }
    /// Clamped, not rounded; tells nobody.
    void SetValue(double value);
    /// Leaves the value alone.
    void SetRange(double min, double max, double step);

    /// How many decimals values in this step need.
    static int Decimals(double step);

private:
    float Fraction() const override { return _max > _min ? static_cast<float>((_value - _min) / (_max - _min)) : 0; }
    void Follow(float fraction) override;

    double _min = 0, _max = 0, _step = 0, _value = 0;
};

}  // namespace Torvane::UI
