#include <cmath>

#include "platform/ui/PanelPrivate.h"
#include "platform/ui/TextPlaces.h"

namespace Torvane::Platform {

struct Label::Marking {
    std::uint32_t From = 0, To = 0;
    std::vector<Element*> Boxes;
};

Label::Label(Text text, std::string_view classes) : Element(classes), _text(std::move(text)) {
    _private->HasContent = true;
    Pickable = false;
}

Label::~Label() = default;

void Label::SetText(Text text) {
    if (text == _text) return;
    _text = std::move(text);
    MarkDirty();
    if (_panel)
        _panel->_private->Layout.TextChanged(*this);
    else
        Private::MarkLayout(*this);
    if (_marking) Unmark();
}

ContentSize Label::MeasureContent(float maxWidth) const {
    if (_text.Empty() || !_panel) return {};
    const ComputedStyle& style = _private->Style;
    const float scale = _panel->_private->Scale;
    // A width that was rounded down to a pixel still holds the text that it was made for.
    const float room = !style.WrapText ? Endless : maxWidth > 0 ? maxWidth + 1 / scale : 0;
    const TextLayout& layout = _panel->_private->LayOutText(_text, FormatOf(style, scale), room, false);
    const float width = std::ceil(layout.Width * scale - 0.01f) / scale;
    return {style.Ellipsis ? std::min(width, maxWidth) : width, layout.Height, layout.Ascent};
}

const TextLayout& Label::Lines() const {
    static const TextLayout nothing;
    if (!_panel) return nothing;
    const ComputedStyle& style = Style();
    const float scale = _panel->_private->Scale;
    const bool limited = style.WrapText || style.Ellipsis;
    // A little more than was measured with, as sums of fractions fall short: else a line breaks that has no room below.
    const float room = limited ? ContentRect().Width + 1.01f / scale : Endless;
    return _panel->_private->LayOutText(_text, FormatOf(style, scale), room, style.Ellipsis);
}

void Label::SetSelectable(bool selectable) {
    Pickable = selectable;
    if (_marking || !selectable) {
        if (_marking) Unmark();
        return;
    }
    _marking = std::make_unique<Marking>();
    On(EventType::PointerDown, [this](UiEvent& event) {
        if (event.Button != 0) return;
        _panel->_private->Events.Mark(this);
        _marking->From = _marking->To = ByteAt(event.LocalPosition);
        if (event.ClickCount > 1) {
            _marking->From = 0;
            _marking->To = static_cast<std::uint32_t>(_text.Size());
        } else {
            CapturePointer(event.PointerId);
        }
        ShowMark();
    });
    On(EventType::PointerMove, [this](UiEvent& event) {
        if (!HasPointerCapture(event.PointerId)) return;
        _marking->To = ByteAt(event.LocalPosition);
        ShowMark();
    });
}

std::uint32_t Label::ByteAt(Point local) const {
    const TextLayout& layout = Lines();
    if (layout.Lines.empty()) return 0;
    const Rect content = ContentRect();
    const float row = std::floor((local.Y - content.Y) / layout.LineHeight);
    const auto last = static_cast<float>(layout.Lines.size() - 1);
    const TextLine& line = layout.Lines[static_cast<std::size_t>(std::clamp(row, 0.0f, last))];
    const float start = content.X + FreeAtLeft(Style().TextAlign, content.Width - line.Width);
    return static_cast<std::uint32_t>(ByteNear(layout, line, local.X - start));
}

void Label::ShowMark() {
    const TextLayout& layout = Lines();
    const Rect content = ContentRect();
    const std::uint32_t from = std::min(_marking->From, _marking->To), to = std::max(_marking->From, _marking->To);
    std::size_t used = 0;
    for (std::size_t i = 0; i < layout.Lines.size(); ++i) {
        const TextLine& line = layout.Lines[i];
        const float left = PlaceOf(layout, line, from), right = PlaceOf(layout, line, to);
        if (from >= line.FirstByte + line.ByteCount || to <= line.FirstByte || left >= right) continue;
        if (used == _marking->Boxes.size()) {
            Element& box = Make<Element>("text-mark");
            box.Pickable = false;
            box.Set(StyleProperty::Position, Position::Absolute);
            _marking->Boxes.push_back(&box);
        }
        Element& box = *_marking->Boxes[used++];
        const Sides<float>& border = Style().BorderWidth;
        const float start = content.X + FreeAtLeft(Style().TextAlign, content.Width - line.Width);
        box.Set(StyleProperty::Left, start + left - border.Left);
        box.Set(StyleProperty::Top, content.Y + static_cast<float>(i) * layout.LineHeight - border.Top);
        box.Set(StyleProperty::Width, right - left);
        box.Set(StyleProperty::Height, layout.LineHeight);
        box.Set(StyleProperty::Display, Display::Flex);
    }
    for (; used < _marking->Boxes.size(); ++used) _marking->Boxes[used]->Set(StyleProperty::Display, Display::None);
}

void Label::Unmark() {
    _marking->From = _marking->To = 0;
    for (Element* box : _marking->Boxes) box->Set(StyleProperty::Display, Display::None);
}

Text Label::MarkedText() const {
    const std::uint32_t from = std::min(_marking->From, _marking->To), to = std::max(_marking->From, _marking->To);
    return _text.View().substr(from, to - from);
}

}  // namespace Torvane::Platform
