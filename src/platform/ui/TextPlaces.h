#pragma once

#include <algorithm>
#include <cmath>

#include "platform/text/TextLayout.h"
#include "platform/ui/Style.h"

namespace Torvane::Platform {

inline TextFormat FormatOf(const TextStyle& style, float pixelsPerPoint) {
    return {style.FontSize, style.Bold, style.TabularDigits, style.LetterSpacing, style.LineHeight, pixelsPerPoint};
}

/// Where the gap before this byte lies in a line of the text, from the line's beginning.
inline float PlaceOf(const TextLayout& layout, const TextLine& line, std::size_t byte) {
    float end = 0;
    for (std::uint32_t i = line.FirstGlyph; i < line.FirstGlyph + line.GlyphCount; ++i) {
        const PlacedGlyph& glyph = layout.Glyphs[i];
        if (glyph.Byte >= byte) return glyph.Pen.X;
        end = glyph.Pen.X + glyph.Advance;
    }
    return end;
}

/// The byte behind the gap between two characters that is nearest to this place in the line.
inline std::size_t ByteNear(const TextLayout& layout, const TextLine& line, float x) {
    for (std::uint32_t i = line.FirstGlyph; i < line.FirstGlyph + line.GlyphCount; ++i)
        if (x < layout.Glyphs[i].Pen.X + layout.Glyphs[i].Advance / 2) return layout.Glyphs[i].Byte;
    return line.FirstByte + line.ByteCount;
}

/// What an alignment leaves free at the left.
inline float FreeAtLeft(TextAlign align, float free) {
    return align == TextAlign::Left ? 0 : align == TextAlign::Center ? free / 2 : free;
}

}  // namespace Torvane::Platform
