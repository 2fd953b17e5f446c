#pragma once

#include "ui/kit/NumberLabel.h"

namespace Torvane::UI {

/// A small box with a title above its value.
class StatBox : public Element {
public:
    explicit StatBox(const Text& title) : Element("stat"), Title(Ui::Text(title, "stat__label", *this)) {}

    NumberLabel& AddNumber(const Text& unit) { return Make<NumberLabel>(unit, "stat__value"); }
    /// Adds a value of several words.
    Label& AddText(const Text& text) { return Ui::Text(text, "stat__text", *this); }

    Label& Title;
};

}  // namespace Torvane::UI
