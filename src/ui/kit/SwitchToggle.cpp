#include "ui/kit/SwitchToggle.h"

namespace Torvane::UI {

SwitchToggle::SwitchToggle(const std::optional<Text>& label) : Element("switch") {
    if (label) Ui::Text(*label, "switch__label", *this);
    Element& track = Ui::Layer("switch__track", *this);
    Ui::Layer("switch__knob", track);
    On(EventType::Click, [this](UiEvent&) {
        if (IsEnabledInHierarchy()) SetValue(!_value, true);
    });
}

void SwitchToggle::SetValue(bool on, bool notify) {
    if (on == _value) return;
    _value = on;
    SetClass("is-on", on);
    if (notify) Changed(on);
}

}  // namespace Torvane::UI
