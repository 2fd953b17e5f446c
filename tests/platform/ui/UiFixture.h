#pragma once

#include <gtest/gtest.h>

#include <ostream>
#include <string>
#include <vector>

#include "base/Utf16.h"
#include "platform/ui/Panel.h"
#include "platform/ui/StyleSheet.h"

namespace Torvane::Platform {

inline std::ostream& operator<<(std::ostream& out, const Rect& r) {
    return out << "{" << r.X << ", " << r.Y << ", " << r.Width << ", " << r.Height << "}";
}

/// A font whose characters are half as wide as high, Chinese ones as wide; lines are 1.5 high and break at spaces
/// and around Chinese characters.
inline const TextLayout& LayOutPlainText(std::string_view text, const TextFormat& format, float maxWidth, bool) {
    static TextLayout layout;
    layout.Glyphs.clear();
    layout.Lines.assign(1, {});
    layout.LineHeight = format.Size * 1.5f;
    layout.Ascent = format.Size * 1.2f;
    float x = 0;
    std::size_t breakAt = 0;
    const auto end = [&](std::size_t glyph) {
        TextLine& line = layout.Lines.back();
        line.GlyphCount = static_cast<std::uint32_t>(glyph) - line.FirstGlyph;
        const std::size_t byte = glyph < layout.Glyphs.size() ? layout.Glyphs[glyph].Byte : text.size();
        line.ByteCount = static_cast<std::uint32_t>(byte) - line.FirstByte;
        line.Width = line.GlyphCount ? layout.Glyphs[glyph - 1].Pen.X + layout.Glyphs[glyph - 1].Advance : 0;
        return TextLine{static_cast<std::uint32_t>(glyph), 0, static_cast<std::uint32_t>(byte), 0, 0};
    };
    for (std::size_t byte = 0; byte < text.size();) {
        const std::size_t length = Utf8SequenceLength(static_cast<unsigned char>(text[byte]));
        const float advance = format.Size * (length > 2 ? 1 : 0.5f);
        const bool space = text[byte] == ' ';
        if (length > 2) breakAt = layout.Glyphs.size();
        if (text[byte] == '\n' || (!space && x + advance > maxWidth && breakAt > layout.Lines.back().FirstGlyph)) {
            const std::size_t first = text[byte] == '\n' ? layout.Glyphs.size() : breakAt;
            layout.Lines.push_back(end(first));
            const float shift = first < layout.Glyphs.size() ? layout.Glyphs[first].Pen.X : x;
            for (std::size_t i = first; i < layout.Glyphs.size(); ++i) layout.Glyphs[i].Pen.X -= shift;
            x -= shift;
        }
        if (text[byte] != '\n') {
            layout.Glyphs.push_back({0, 0, static_cast<std::uint32_t>(byte), {x, 0}, advance});
            x += advance;
        }
        byte += length;
        if (space || length > 2) breakAt = layout.Glyphs.size();
    }
    end(layout.Glyphs.size());
    layout.Width = 0;
    for (const TextLine& line : layout.Lines) layout.Width = std::max(layout.Width, line.Width);
    layout.Height = layout.LineHeight * static_cast<float>(layout.Lines.size());
    return layout;
}

/// A panel of 400 × 300 points.
class UiTest : public testing::Test {
protected:
    UiTest() { Panel.SetSize(400, 300, 1); }

    void Sheet(std::string_view text) {
        std::vector<StyleSheet::Fault> faults;
        Panel.SetStyleSheet(StyleSheet::Parse(text, faults));
        for (const StyleSheet::Fault& fault : faults) ADD_FAILURE() << "line " << fault.Line << ": " << fault.Reason;
    }
    Element& Root() { return Panel.Root(); }

    Platform::Panel Panel{&LayOutPlainText};
};

}  // namespace Torvane::Platform
