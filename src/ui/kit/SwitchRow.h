#pragma once

#include "ui/kit/SwitchToggle.h"

namespace Torvane::UI {

/// A switch with a title and a note that says what its state means.
class SwitchRow : public Element {
public:
    explicit SwitchRow(const Text& title) : Element("setting-row") {
        Element& texts = Ui::Box("setting-row__text", *this);
        Ui::Text(title, "setting-row__title", texts);
        _note = &Ui::Text({}, "setting-row__desc", texts);
        _switch = &Make<SwitchToggle>();
    }

    Event<bool>& Changed() { return _switch->Changed; }
    void Show(bool on, const Text& note) {
        _switch->SetValue(on);
        _note->SetText(note);
    }

private:
    Label* _note;
    SwitchToggle* _switch;
};

}  // namespace Torvane::UI
