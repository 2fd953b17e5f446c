#include "ui/kit/SegmentedControl.h"

namespace Torvane::UI {

SegmentedControl::SegmentedControl(std::string_view extraClasses) : Element("segmented") { Ui::AddClasses(*this, extraClasses); }

SegmentedControl& SegmentedControl::Add(const Text& value, const Text& label) {
    const int index = static_cast<int>(_items.size());
    Element& box = Ui::Box("segmented__item", *this);
    _items.push_back({value, box, Ui::Text(label, "segmented__label", box)});
    box.On(EventType::Click, [this, index](UiEvent&) {
        if (IsEnabledInHierarchy()) Select(index, true);
    });
    return *this;
}

std::optional<Text> SegmentedControl::Value() const {
    return _selected < 0 ? std::nullopt : std::optional(_items[_selected].Value);
}

void SegmentedControl::SetValue(std::string_view value, bool notify) { Select(Find(value), notify); }

void SegmentedControl::SetLabel(std::string_view value, const Text& label) {
    if (const int index = Find(value); index >= 0) _items[index].Caption.SetText(label);
}

int SegmentedControl::Find(std::string_view value) const {
    for (std::size_t i = 0; i < _items.size(); ++i)
        if (_items[i].Value == value) return static_cast<int>(i);
    return -1;
}

void SegmentedControl::Select(int index, bool notify) {
    if (index < 0 || index == _selected) return;
    if (_selected >= 0) _items[_selected].Box.RemoveClass("is-selected");
    _selected = index;
    _items[index].Box.AddClass("is-selected");
    if (notify) Changed(Text(_items[index].Value));
}

}  // namespace Torvane::UI
