#include "ui/kit/NumberLabel.h"

#include <string>

#include "ui/kit/NumberText.h"

namespace Torvane::UI {

std::unordered_map<Text, Text> NumberLabel::PlusCache(256);

namespace {

Text WithPlus(const Text& integer) {
    auto& known = NumberLabel::PlusCache;
    const auto found = known.find(integer);
    return found != known.end() ? found->second : known.emplace(integer, "+" + integer.Str()).first->second;
}

}  // namespace

NumberLabel::NumberLabel(const std::optional<Text>& unit, std::string_view classes, const std::optional<Text>& prefix)
    : Element("number") {
    Pickable = false;
    Ui::AddClasses(*this, classes);
    if (prefix) _prefix = &Ui::Text(*prefix, "number__prefix", *this);
    _integer = &Ui::Text(NumberText::Dash, "number__int num", *this);
    _fraction = &Ui::Text({}, "number__frac num", *this);
    if (!unit) return;
    _unit = &Ui::Text(*unit, "number__unit", *this);
    Ui::Show(*_unit, false);
}

void NumberLabel::SetValue(double value, int decimals, bool group) {
    const NumberText::Parts parts = NumberText::Split(value, decimals, group);
    Show(parts.Integer, parts.Fraction);
}

void NumberLabel::SetSigned(double value, int decimals) {
    const NumberText::Parts parts = NumberText::Split(value, decimals);
    const bool plus = parts.IsNumber && value >= 0 && !parts.Integer.View().starts_with('-');
    Show(plus ? WithPlus(parts.Integer) : parts.Integer, parts.Fraction);
}

void NumberLabel::SetDash() { Show(NumberText::Dash, {}); }

void NumberLabel::Show(const Text& integer, const Text& fraction) {
    _integer->SetText(integer);
    _fraction->SetText(fraction);
    if (_unit) Ui::Show(*_unit, integer != NumberText::Dash);
}

}  // namespace Torvane::UI
