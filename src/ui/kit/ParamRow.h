#pragma once

#include <optional>

#include "ui/kit/NumberField.h"
#include "ui/kit/RangeSlider.h"

namespace Torvane::UI {

/// The editor of one number: typed or dragged, with a help text and the line for its owner's refusal. It neither reads nor
/// judges what was chosen: the owner does, answers with SetError, and puts the accepted value back with SetValue.
class ParamRow : public Element {
public:
    /// Unit, help and placeholder are left out where empty.
    ParamRow(const Text& label, const Text& unit, double min, double max, double step, const Text& help = {},
             bool allowEmpty = false, const Text& placeholder = {});

    NumberField& Field;
    RangeSlider& Slider;

    /// The text of the chosen value. A drag commits each step on its way.
    Event<Text> Committed;
    Event<bool> SliderHeld;

    void SetLabel(const Text& label) { _label->SetText(label); }
    /// Changes the help text of a row that was made with one.
    void SetHelp(const Text& help);
    void SetRange(double min, double max);
    /// Leaves alone what the user is typing or dragging.
    void SetValue(double value) { SetValue(value, value); }
    /// An absent value leaves the field empty; the slider then stands at the fallback.
    void SetValue(std::optional<double> value, double sliderFallback);
    /// Absent or empty for no error.
    void SetError(const std::optional<Text>& message);

private:
    double _min, _max;
    /// The value that the owner gave last
    std::optional<double> _value;
    const double _step;
    /// The value that the slider takes when it is let go.
    std::optional<double> _afterHold;
    Label* _label;
    /// The help text; null without one.
    Label* _help = nullptr;
    Label* _error;
};

}  // namespace Torvane::UI
