#pragma once

#include <algorithm>

#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// What sliders show: a track that fills from the left, and a knob. The slider itself takes all presses.
class SliderParts {
public:
    /// The knob's width in points. Its centre cannot reach the last half of it at either end.
    static constexpr float KnobSize = 22;

    explicit SliderParts(Element& slider)
        : _slider(slider),
          _fill(Ui::Layer("slider__fill", Ui::Layer("slider__track", slider))),
          _knob(Ui::Layer("slider__knob", slider)) {}

    float Travel() const { return std::max(1.0f, _slider.Width() - KnobSize); }
    /// 0 to 1 for a place along the slider.
    float FractionAt(float x) const { return std::clamp((x - KnobSize / 2) / Travel(), 0.0f, 1.0f); }
    void Show(float fraction) {
        _fill.SetScale(fraction, 1);
        _knob.SetTranslate(fraction * std::max(0.0f, _slider.Width() - KnobSize), 0);
    }

private:
    Element& _slider;
    Element& _fill;
    Element& _knob;
};

}  // namespace Torvane::UI
