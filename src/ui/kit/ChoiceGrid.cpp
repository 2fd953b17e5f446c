#include "ui/kit/ChoiceGrid.h"

#include <algorithm>

namespace Torvane::UI {

ChoiceGrid::ChoiceGrid(std::string_view extraClasses) : Element("choice-grid") { Ui::AddClasses(*this, extraClasses); }

ChoiceGrid& ChoiceGrid::Add(const Text& value, const Text& label, const Text& detail) {
    const int index = static_cast<int>(_items.size());
    Element& card = Ui::Box("choice", *this);
    Element& inner = Ui::Layer("choice__inner", card);
    Ui::Text(label, "choice__label", inner);
    if (!detail.Empty()) Ui::Text(detail, "choice__detail", inner);
    card.On(EventType::Click, [this, index](UiEvent&) {
        if (IsEnabledInHierarchy()) Select(index, true);
    });
    _items.push_back({value, card});
    return *this;
}

std::optional<Text> ChoiceGrid::Value() const { return _selected < 0 ? std::nullopt : std::optional(_items[_selected].Value); }

void ChoiceGrid::SetValue(std::string_view value, bool notify) {
    const auto found = std::find_if(_items.begin(), _items.end(), [&](const Item& item) { return item.Value == value; });
    if (found != _items.end()) Select(static_cast<int>(found - _items.begin()), notify);
}

void ChoiceGrid::Select(int index, bool notify) {
    if (index != _selected) {
        if (_selected >= 0) _items[_selected].Card.RemoveClass("is-selected");
        _selected = index;
        _items[index].Card.AddClass("is-selected");
    }
    if (notify) Changed(Text(_items[index].Value));
}

}  // namespace Torvane::UI
