#pragma once

#include <limits>
#include <memory>
#include <span>
#include <vector>

#include "platform/ui/Panel.h"

namespace Torvane::Platform {

/// Room for as much as there is.
inline constexpr float Endless = std::numeric_limits<float>::infinity();

/// Lays the tree out by flex rules. Only marked elements and those whose size changes are looked at again; edges come
/// to lie on whole pixels.
class Panel::Layout {
public:
    explicit Layout(Panel& panel);
    ~Layout();

    /// True when anything had to be done.
    bool Run();
    /// The label's text is another one. Layout follows only if its size does.
    void TextChanged(Label& label);
    void Forget(Element& element);
    void MarkAll(Element& element);
    /// Elements whose rectangle changed, and which want to know; empties the list.
    void TakeChanged(std::vector<std::shared_ptr<Element>>& into) { into.swap(_changed); }
    float Snap(float points) const;

    /// Sends the element a geometry event after the layout.
    void Notify(Element& element);

private:
    struct Item;
    struct Line;
    struct Level;

    /// The size that an element takes within this width, or with exactly this width; its height is that of the content.
    Point Measure(Element& element, float width, bool exact);
    Point MeasureAnew(Element& element, float width, bool exact);
    /// Gives the element its rectangle and lays out what is below.
    void Place(Element& element, Rect rect);
    /// Sizes the children, and places them if asked to. An unknown height follows the content.
    Point Arrange(Element& element, float width, bool exact, float height, bool place);
    static Item MakeItem(Element& child, const ComputedStyle& parent, float width, float height);
    void SizeMain(Item& item, bool row, float innerWidth, bool mainKnown);
    void SizeCross(Level& level, Line& line, const ComputedStyle& style, bool row, float room, bool measure);
    void Flex(std::span<Item> items, float room, bool row);
    void BreakLines(Level& level, const ComputedStyle& style, bool row, float room, float gap) const;
    void PlaceLines(Element& element, Level& level, Rect content, float crossUsed);
    void PlaceAbsolute(Element& child, const ComputedStyle& parent, Rect inside, Rect content);
    float FitWidth(const Item& item, float room);
    /// What an item without a minimum of its own needs for its content.
    float ContentMinimum(const Item& item, bool row);
    float Baseline(Element& element, float width);
    void Appeared(Element& element);

    Panel& _panel;
    /// The items of each element on the way down, kept for the next time.
    std::vector<std::unique_ptr<Level>> _levels;
    std::size_t _depth = 0;
    std::vector<Label*> _texts;
    std::vector<std::shared_ptr<Element>> _changed;
};

}  // namespace Torvane::Platform
