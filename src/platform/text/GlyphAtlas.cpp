#include "platform/text/GlyphAtlas.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace Torvane::Platform {

namespace {

constexpr int FirstHeight = 512;
/// Free texels round each glyph, so that a turned or moving text doesn't show its neighbours.
constexpr int Gap = 1;

}  // namespace

GlyphAtlas::GlyphAtlas() { Clear(); }

void GlyphAtlas::Clear() {
    _glyphs.clear();
    _height = std::max(_height, FirstHeight);
    _texels.assign(static_cast<std::size_t>(Width) * static_cast<std::size_t>(_height), 0);
    _shelves.clear();
    _changed = {0, _height};
    _full = false;
}

const AtlasGlyph& GlyphAtlas::Find(Font& font, std::uint32_t glyph, float pixels, int quarter) {
    const auto size = static_cast<std::uint64_t>(std::lround(pixels * 64)) & 0xFFFFFF;
    const std::uint64_t key =
        size << 40 | static_cast<std::uint64_t>(font.Id()) << 24 | (glyph & 0x3FFFFF) << 2 | static_cast<std::uint64_t>(quarter);
    const auto [entry, isNew] = _glyphs.try_emplace(key);
    AtlasGlyph& made = entry->second;
    if (!isNew) return made;

    font.Draw(glyph, pixels, static_cast<float>(quarter) / 4, _bitmap);
    if (_bitmap.Width == 0 || _bitmap.Height == 0 || !Place(_bitmap.Width, _bitmap.Height, made)) return made;
    made.Left = static_cast<std::int16_t>(_bitmap.Left);
    made.Top = static_cast<std::int16_t>(_bitmap.Top);
    for (int row = 0; row < _bitmap.Height; ++row)
        std::memcpy(_texels.data() + static_cast<std::size_t>(made.Y + row) * Width + made.X,
                    _bitmap.Coverage.data() + static_cast<std::size_t>(row) * static_cast<std::size_t>(_bitmap.Width),
                    static_cast<std::size_t>(_bitmap.Width));
    if (_changed.First == _changed.End) _changed = {made.Y, made.Y};
    _changed = {std::min<int>(_changed.First, made.Y), std::max<int>(_changed.End, made.Y + made.Height)};
    return made;
}

bool GlyphAtlas::Place(int width, int height, AtlasGlyph& glyph) {
    const int room = height + Gap;
    Shelf* best = nullptr;
    for (Shelf& shelf : _shelves)
        if (shelf.Height >= room && shelf.Height <= room + room / 4 + 2 && shelf.Used + width + Gap <= Width &&
            (!best || shelf.Height < best->Height))
            best = &shelf;
    if (!best) {
        const int y = _shelves.empty() ? 0 : _shelves.back().Y + _shelves.back().Height;
        while (y + room > _height && _height < MaxHeight) {
            _height *= 2;
            _texels.resize(static_cast<std::size_t>(Width) * static_cast<std::size_t>(_height), 0);
            _changed = {0, _height};
        }
        if (y + room > _height || width + 2 * Gap > Width) {
            _full = true;
            return false;
        }
        best = &_shelves.emplace_back(Shelf{y, room + room / 8, Gap});
        best->Height = std::min(best->Height, _height - y);
    }
    glyph.X = static_cast<std::uint16_t>(best->Used);
    glyph.Y = static_cast<std::uint16_t>(best->Y);
    glyph.Width = static_cast<std::uint16_t>(width);
    glyph.Height = static_cast<std::uint16_t>(height);
    best->Used += width + Gap;
    return true;
}

GlyphAtlas::Rows GlyphAtlas::TakeChangedRows() { return std::exchange(_changed, {0, 0}); }

}  // namespace Torvane::Platform
