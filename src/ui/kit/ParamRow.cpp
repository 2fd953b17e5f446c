#include "ui/kit/ParamRow.h"

#include <utility>

#include "ui/kit/PressButton.h"

namespace Torvane::UI {

ParamRow::ParamRow(const Text& label, const Text& unit, double min, double max, double step, const Text& help, bool allowEmpty,
                   const Text& placeholder)
    : Element("param"),
      Field(Ui::Box("param__head", *this).Make<NumberField>(unit, allowEmpty)),
      Slider(Make<RangeSlider>(min, max, step)),
      _min(min),
      _max(max),
      _step(step) {
    Element& title = Ui::Box("param__title", *Field.Parent());
    title.SendToBack();
    _label = &Ui::Text(label, "param__label", title);
    Field.Input.SetPlaceholder(placeholder);
    if (!help.Empty()) {
        _help = &Ui::Text(help, "param__help", *this);
        Ui::Show(*_help, false);
        title.Make<PressButton>("?", "ghost", "param__help-button").Clicked.Add([this] {
            Ui::Show(*_help, !_help->IsDisplayed());
        });
    }
    _error = &Ui::Text({}, "param__error", *this);
    Ui::Show(*_error, false);

    // Whatever is typed next is judged anew, the accepted value too.
    Field.Input.On(EventType::FocusOut, [this](UiEvent&) { SetError({}); });
    Field.Committed.Add([this](const Text& text) { Committed(text); });
    Slider.Changed.Add([this, decimals = RangeSlider::Decimals(step)](double value) {
        _afterHold.reset();
        const Text text = NumberField::Format(value, decimals);
        Field.SetText(text);
        Committed(text);
    });
    Slider.HeldChanged.Add([this](bool held) {
        if (!held && _afterHold) Slider.SetValue(*std::exchange(_afterHold, std::nullopt));
        SliderHeld(held);
    });
}

void ParamRow::SetHelp(const Text& help) {
    if (_help) _help->SetText(help);
}

void ParamRow::SetRange(double min, double max) {
    if (min == _min && max == _max) return;
    _min = min;
    _max = max;
    Slider.SetRange(min, max, _step);
}

void ParamRow::SetValue(std::optional<double> value, double sliderFallback) {
    // With another tune the refused value is of no interest any more.
    if (std::exchange(_value, value) != value) SetError({});
    Field.SetText(value ? NumberField::Format(*value, 6) : std::string());
    const double shown = value.value_or(sliderFallback);
    // A refused value stays under the finger until the knob is let go.
    if (Slider.IsHeld())
        _afterHold = shown;
    else
        Slider.SetValue(shown);
}

void ParamRow::SetError(const std::optional<Text>& message) {
    const bool wrong = message && !message->Empty();
    if (wrong) _error->SetText(*message);
    Ui::Show(*_error, wrong);
    Field.SetError(wrong);
}

}  // namespace Torvane::UI
