#pragma once

#include "ui/drive/DriveTexts.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// A lamp and a word for what the engine does.
class StatePill : public Element {
public:
    explicit StatePill(std::string_view extraClasses = {}) : Element("state-pill") {
        Ui::AddClasses(*this, extraClasses);
        Pickable = false;
        _lamp = &Ui::Layer("state-lamp", *this);
        _text = &Ui::Text(DriveTexts::StateName("off"), "state-pill__text", *this);
    }

    void Show(const Text& engineState) {
        _text->SetText(DriveTexts::StateName(engineState));
        _lamp->SetClass("is-running", engineState == "on");
        _lamp->SetClass("is-starting", engineState == "cranking" || engineState == "catching");
    }

private:
    Element* _lamp;
    Label* _text;
};

}  // namespace Torvane::UI
