#include "ui/kit/ValueSlider.h"

#include "base/Rounding.h"

namespace Torvane::UI {

ValueSlider::ValueSlider(float max) : Slider("slider"), _max(max) {
    On(EventType::PointerDown, [this](UiEvent& event) { Take(event); });
    Arrange();
}

void ValueSlider::SetValue(float value) {
    value = std::clamp(value, 0.0f, _max);
    if (value == _value) return;
    _value = value;
    Arrange();
}

void ValueSlider::Follow(float fraction) {
    const float value = static_cast<float>(RoundHalfEven(fraction * _max));
    if (value == _value) return;
    SetValue(value);
    Changed(_value);
}

}  // namespace Torvane::UI
