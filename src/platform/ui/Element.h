#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "base/Text.h"
#include "platform/ui/Style.h"
#include "platform/ui/UiEvent.h"

namespace Torvane::Platform {

class Painter;
class Panel;
class ScrollView;

/// What a renderer has to do again for an element, as bits. An element that only moves keeps what was painted.
namespace PaintChange {
/// What it draws itself: background, border, text, painter, size.
inline constexpr std::uint8_t Content = 1;
/// Where and how strongly it appears with all below it: place, transform, scrolling, opacity, clipping.
inline constexpr std::uint8_t Place = 2;
/// Which children it shows, and their order.
inline constexpr std::uint8_t Children = 4;
/// Something further down changed. Without it nothing below needs a look.
inline constexpr std::uint8_t Below = 8;
}  // namespace PaintChange

/// What a renderer keeps with an element between frames.
struct PaintedElement {
    virtual ~PaintedElement() = default;
};

/// What a text or the like comes to.
struct ContentSize {
    float Width = 0, Height = 0;
    /// The distance of the first baseline from the top.
    float Baseline = 0;
};

/// A box of the interface: part of a tree, styled by its classes, laid out by flex rules. Widgets derive from it.
/// Elements are shared, so that one taken out of the tree can come back as it was.
class Element : public std::enable_shared_from_this<Element> {
public:
    /// Classes are separated by spaces.
    explicit Element(std::string_view classes = {});
    virtual ~Element();
    Element(const Element&) = delete;
    Element& operator=(const Element&) = delete;

    // The tree. Adding an element takes it away from its former parent. Later children are painted above earlier ones.
    Element* Parent() const { return _parent; }
    const std::vector<std::shared_ptr<Element>>& Children() const { return _children; }
    void Add(std::shared_ptr<Element> child);
    void Insert(std::size_t index, std::shared_ptr<Element> child);
    /// Makes a child of this type and appends it.
    template <std::derived_from<Element> T = Element, class... Args>
    T& Make(Args&&... args) {
        auto child = std::make_shared<T>(std::forward<Args>(args)...);
        T& made = *child;
        Add(std::move(child));
        return made;
    }
    /// Takes the element out of the tree; it lives on as long as somebody holds it.
    void Remove();
    void Clear();
    void BringToFront();
    void SendToBack();
    /// Places this element beside a sibling.
    void PlaceAfter(Element& sibling);
    void PlaceBefore(Element& sibling);
    /// True for itself, too.
    bool IsInside(const Element& other) const;
    /// The panel that shows the element; null while it is in none.
    Platform::Panel* GetPanel() const { return _panel; }
    /// The first descendant with this class, in order; null without one.
    Element* Find(std::string_view className) const;

    Text Name;

    void AddClass(std::string_view name);
    void RemoveClass(std::string_view name);
    /// Adds or removes it.
    void SetClass(std::string_view name, bool on);
    bool HasClass(std::string_view name) const;

    bool IsEnabled() const { return _enabled; }
    void SetEnabled(bool enabled);
    /// False when an ancestor is disabled. Disabled elements are still hit by the pointer.
    bool IsEnabledInHierarchy() const;
    /// The pointer meets the element; otherwise it passes through to what lies behind. Children are not concerned.
    bool Pickable = true;

    // Inline styles
    void Set(StyleProperty property, Length value);
    void Set(StyleProperty property, Display value) { Set(property, static_cast<float>(value)); }
    void Set(StyleProperty property, Position value) { Set(property, static_cast<float>(value)); }
    /// Gives the property back its value from the style sheet.
    void Unset(StyleProperty property);
    /// The property's own value; absent when only the style sheet sets it.
    std::optional<Length> Inline(StyleProperty property) const;
    /// Moves the element. This and the two below change neither layout nor what was painted.
    void SetTranslate(Length x, Length y);
    void SetScale(float x, float y);
    void SetRotate(float degrees);

    /// Current also before the next layout: style sheet and inline styles as they now stand.
    const ComputedStyle& Style() const;
    bool IsDisplayed() const { return Style().Display != Display::None; }

    // Geometry of the last layout, in points; all zero before the first one.
    /// The element's rectangle in its parent, before transforms.
    const Rect& Layout() const { return _layout; }
    float Width() const { return _layout.Width; }
    float Height() const { return _layout.Height; }
    /// The box without padding and border, in the element's own coordinates.
    Rect ContentRect() const;
    /// The element's rectangle in the panel, after scrolling and transforms. Its width is 0 while the element or an
    /// ancestor is not displayed.
    Rect WorldBounds() const;
    Point ToLocal(Point panel) const;
    Point ToPanel(Point local) const;
    bool ContainsLocal(Point local) const { return Rect{0, 0, _layout.Width, _layout.Height}.Contains(local); }

    /// Returns a number for Off.
    int On(EventType type, EventHandler handler, EventPhase phase = EventPhase::Bubbling);
    void Off(int handler);

    /// The pointer's events come here until it is lifted or released; the former holder hears of its loss at once. A
    /// scroll view takes the pointer away when the finger moves up or down, unless it was captured for a drag.
    void CapturePointer(int pointerId, bool forDrag = false);
    bool HasPointerCapture(int pointerId) const;
    void ReleasePointer(int pointerId);

    /// Called before the next shown frame, after each change of size and after MarkDirty.
    void SetPainter(std::function<void(Painter&)> painter);
    void MarkDirty();

    // For the renderer
    /// The changes since the last call, and forgets them. Elements that are not displayed are passed over with all
    /// below them: what changes there is told when they appear.
    std::uint8_t TakePaintChanges();
    /// The way from this element's coordinates to its parent's: place, scrolling and transform.
    Transform ToParent() const;
    /// What the element paints itself with; empty when it doesn't.
    const std::function<void(Painter&)>& GetPainter() const;
    std::unique_ptr<PaintedElement> Painted;

protected:
    friend class Panel;
    friend class ScrollView;
    struct Private;

    /// How large the text or whatever else it shows itself becomes within this width. Only for elements that say so.
    virtual ContentSize MeasureContent(float maxWidth) const;

    Element* _parent = nullptr;
    Platform::Panel* _panel = nullptr;
    std::vector<std::shared_ptr<Element>> _children;
    Rect _layout;
    bool _enabled = true;
    std::unique_ptr<Private> _private;

private:
    void ChildrenChanged();
    void Enter(Platform::Panel* panel);
    void SetPanel(Platform::Panel* panel, std::vector<std::shared_ptr<Element>>& told);
    void PlaceBeside(Element& sibling, std::size_t distance);
    Element* FindById(std::uint32_t id) const;
    Transform ToPanelTransform() const;
};

}  // namespace Torvane::Platform
