#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/text/Font.h"

namespace Torvane::Platform {

/// Where a glyph lies in the atlas, in texels (never in its first column), and where it belongs from the pen: Left to the
/// right, Top up.
struct AtlasGlyph {
    std::uint16_t X = 0, Y = 0, Width = 0, Height = 0;
    std::int16_t Left = 0, Top = 0;
};

/// One picture with the coverage of all glyphs in use, each as it was drawn for its size on the screen. It grows as
/// needed; glyphs stay where they are until it is emptied.
class GlyphAtlas {
public:
    static constexpr int Width = 2048, MaxHeight = 4096;

    GlyphAtlas();
    void Clear();

    /// Pixels is the size of an em, quarter the pen's distance from the beginning of its pixel, 0 to 3. A glyph without
    /// ink has no width; neither has one that found no room.
    const AtlasGlyph& Find(Font& font, std::uint32_t glyph, float pixels, int quarter);
    /// Some glyph found no room: it is time to empty the atlas.
    bool IsFull() const { return _full; }

    int Height() const { return _height; }
    /// Width × Height texels, row by row.
    std::span<const std::uint8_t> Texels() const { return _texels; }
    struct Rows {
        int First, End;
    };
    /// What changed since the last call.
    Rows TakeChangedRows();

private:
    struct Shelf {
        int Y, Height, Used;
    };
    bool Place(int width, int height, AtlasGlyph& glyph);

    int _height = 0;
    std::vector<std::uint8_t> _texels;
    std::vector<Shelf> _shelves;
    std::unordered_map<std::uint64_t, AtlasGlyph> _glyphs;
    GlyphBitmap _bitmap;
    Rows _changed{0, 0};
    bool _full = false;
};

}  // namespace Torvane::Platform
