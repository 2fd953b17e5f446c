#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/Event.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// Cards of which one is chosen. A click on the chosen card tells its value again.
class ChoiceGrid : public Element {
public:
    explicit ChoiceGrid(std::string_view extraClasses = {});

    Event<Text> Changed;

    /// Adds a choice, without a detail line where that text is empty.
    ChoiceGrid& Add(const Text& value, const Text& label, const Text& detail = {});
    /// Absent before the first choice.
    std::optional<Text> Value() const;
    /// Chooses the first card with this value; an unknown value changes nothing.
    void SetValue(std::string_view value, bool notify = false);

private:
    struct Item {
        Text Value;
        Element& Card;
    };
    void Select(int index, bool notify);

    std::vector<Item> _items;
    int _selected = -1;
};

}  // namespace Torvane::UI
