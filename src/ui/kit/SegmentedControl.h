#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/Event.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// A row of items of which one is chosen. Choosing the chosen one again tells nothing.
class SegmentedControl : public Element {
public:
    explicit SegmentedControl(std::string_view extraClasses = {});

    /// The newly chosen value.
    Event<Text> Changed;

    SegmentedControl& Add(const Text& value, const Text& label);
    /// Absent before the first choice.
    std::optional<Text> Value() const;
    /// An unknown value changes nothing.
    void SetValue(std::string_view value, bool notify = false);
    void SetLabel(std::string_view value, const Text& label);

private:
    struct Item {
        Text Value;
        Element& Box;
        Label& Caption;
    };
    int Find(std::string_view value) const;
    void Select(int index, bool notify);

    std::vector<Item> _items;
    int _selected = -1;
};

}  // namespace Torvane::UI
