#pragma once

#include "platform/ui/Element.h"

namespace Torvane::Platform {

struct TextLayout;

/// A text without markup; a line feed breaks the line. The pointer passes through it.
class Label : public Element {
public:
    explicit Label(Text text = {}, std::string_view classes = {});
    ~Label() override;
    const Text& GetText() const { return _text; }
    void SetText(Text text);
    /// The user can mark and copy the text; it then takes the pointer. What is marked lies under boxes of the class
    /// "text-mark".
    void SetSelectable(bool selectable);
    /// The text as it is broken and cut to fit the element's content box; its lines are still to be aligned.
    const TextLayout& Lines() const;

protected:
    friend class Panel;
    struct Marking;
    ContentSize MeasureContent(float maxWidth) const override;
    std::uint32_t ByteAt(Point local) const;
    void ShowMark();
    void Unmark();
    Text MarkedText() const;

    Text _text;
    std::unique_ptr<Marking> _marking;
};

}  // namespace Torvane::Platform
