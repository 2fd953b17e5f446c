#include "platform/text/Font.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <cstring>
#include <stdexcept>

#include "platform/system/Log.h"

namespace Torvane::Platform {

namespace {

constexpr std::string_view OwnFamily = "Noto Sans CJK SC";
constexpr char32_t MiddleDot = U'·';
/// In em.
constexpr float MiddleDotWidth = 0.28f;
constexpr std::uint16_t Unasked = 0xFFFF;

FT_Library Library() {
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        if (FT_Init_FreeType(&made)) throw std::runtime_error("The font library does not start");
        return made;
    }();
    return library;
}

std::vector<std::unique_ptr<Font>>& All() {
    static std::vector<std::unique_ptr<Font>> fonts;
    return fonts;
}

std::uint32_t version = 0;

}  // namespace

struct Font::Face {
    FT_Face Handle = nullptr;
    FT_F26Dot6 Size = 0;
    ~Face() { FT_Done_Face(Handle); }
};

Font::Font(std::filesystem::path file, int face, Text name)
    : Name(std::move(name)), File(std::move(file)), _face(std::make_unique<Face>()) {
    if (FT_New_Face(Library(), File.c_str(), face, &_face->Handle) || !FT_IS_SCALABLE(_face->Handle))
        throw std::runtime_error("Font " + Name.Str() + " cannot be read from " + File.string());
    const FT_Face handle = _face->Handle;
    const auto em = static_cast<float>(handle->units_per_EM);
    _ascent = static_cast<float>(handle->ascender) / em;
    _descent = static_cast<float>(-handle->descender) / em;
    _glyphs.assign(0x10000, Unasked);
    _advances.assign(static_cast<std::size_t>(handle->num_glyphs), -1.0f);
    _middleDot = GlyphOf(MiddleDot);
    // A collection holds the same glyphs for several countries. Some put a heavy dot into the middle of a square; the first
    // one has the light dot that stands between words.
    if (Face first; handle->num_faces > 1 && !FT_New_Face(Library(), File.c_str(), 0, &first.Handle) &&
                    first.Handle->num_glyphs == handle->num_glyphs)
        _glyphs[MiddleDot] = static_cast<std::uint16_t>(_middleDot = FT_Get_Char_Index(first.Handle, MiddleDot));
    for (char32_t digit = U'0'; digit <= U'9'; ++digit) _digitWidth = std::max(_digitWidth, Advance(GlyphOf(digit)));
}

Font::~Font() = default;

Font* Font::FindInstalled(std::string_view family, std::string_view style) {
    // The list of fonts is read once and kept until the end.
    static const struct List {
        ~List() { FcFini(); }
    } list;
    FcPattern* wanted = FcPatternCreate();
    const std::string familyText(family), styleText(style);
    FcPatternAddString(wanted, FC_FAMILY, reinterpret_cast<const FcChar8*>(familyText.c_str()));
    FcPatternAddString(wanted, FC_STYLE, reinterpret_cast<const FcChar8*>(styleText.c_str()));
    FcObjectSet* read = FcObjectSetBuild(FC_FILE, FC_INDEX, nullptr);
    // A list holds only what really has these names; a match would offer the next best font instead.
    FcFontSet* found = FcFontList(nullptr, wanted, read);
    std::string file;
    int face = 0;
    FcChar8* name = nullptr;
    if (found && found->nfont > 0 && FcPatternGetString(found->fonts[0], FC_FILE, 0, &name) == FcResultMatch) {
        file = reinterpret_cast<const char*>(name);
        FcPatternGetInteger(found->fonts[0], FC_INDEX, 0, &face);
    }
    if (found) FcFontSetDestroy(found);
    FcObjectSetDestroy(read);
    FcPatternDestroy(wanted);
    if (file.empty()) return nullptr;
    try {
        std::unique_ptr<Font> font(new Font(file, face, family));
        font->_id = static_cast<std::uint16_t>(All().size());
        ++version;
        return All().emplace_back(std::move(font)).get();
    } catch (const std::exception& fault) {
        Log::Warning(fault.what());
        return nullptr;
    }
}

Font& Font::Own(std::string_view style) {
    if (Font* installed = FindInstalled(OwnFamily, style)) return *installed;
    throw std::runtime_error("The font " + std::string(OwnFamily) + " is not installed");
}

Font& Font::Regular() {
    static Font& font = Own("Regular");
    return font;
}

Font& Font::SemiBold() {
    static Font& font = Own("Bold");
    return font;
}

void Font::AddFallback(Font& font) {
    if (&font == this || std::find(_fallbacks.begin(), _fallbacks.end(), &font) != _fallbacks.end()) return;
    _fallbacks.push_back(&font);
    ++version;
}

std::uint32_t Font::Version() { return version; }
Font& Font::ById(std::uint16_t id) { return *All()[id]; }

std::uint32_t Font::GlyphOf(char32_t character) {
    if (character >= _glyphs.size()) return FT_Get_Char_Index(_face->Handle, character);
    std::uint16_t& known = _glyphs[character];
    if (known == Unasked) known = static_cast<std::uint16_t>(FT_Get_Char_Index(_face->Handle, character));
    return known;
}

float Font::Advance(std::uint32_t glyph) {
    if (glyph >= _advances.size()) return 0;
    float& known = _advances[glyph];
    if (known < 0) {
        const FT_Face face = _face->Handle;
        known = FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE)
                    ? 0
                    : static_cast<float>(face->glyph->metrics.horiAdvance) / static_cast<float>(face->units_per_EM);
        if (glyph == _middleDot && glyph != 0) known = std::min(known, MiddleDotWidth);
    }
    return known;
}

void Font::Draw(std::uint32_t glyph, float pixels, float shift, GlyphBitmap& into) {
    into.Width = into.Height = 0;
    const FT_Face face = _face->Handle;
    const auto size = static_cast<FT_F26Dot6>(std::lround(pixels * 64));
    if (_face->Size != size) {
        if (FT_Set_Char_Size(face, size, size, 72, 72)) return;
        _face->Size = size;
    }
    // Light hinting sharpens the horizontal strokes and leaves the widths alone.
    if (FT_Load_Glyph(face, glyph, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP)) return;
    if (glyph == _middleDot && glyph != 0)
        shift += (Advance(glyph) * pixels - static_cast<float>(face->glyph->linearHoriAdvance) / 65536) / 2;
    if (shift != 0 && face->glyph->format == FT_GLYPH_FORMAT_OUTLINE)
        FT_Outline_Translate(&face->glyph->outline, std::lround(shift * 64), 0);
    if (FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL)) return;
    const FT_Bitmap& bitmap = face->glyph->bitmap;
    if (bitmap.pixel_mode != FT_PIXEL_MODE_GRAY) return;
    into.Width = static_cast<int>(bitmap.width);
    into.Height = static_cast<int>(bitmap.rows);
    into.Left = face->glyph->bitmap_left;
    into.Top = face->glyph->bitmap_top;
    into.Coverage.resize(static_cast<std::size_t>(bitmap.width) * bitmap.rows);
    for (unsigned row = 0; row < bitmap.rows; ++row)
        std::memcpy(into.Coverage.data() + static_cast<std::size_t>(row) * bitmap.width,
                    bitmap.buffer + static_cast<std::ptrdiff_t>(row) * bitmap.pitch, bitmap.width);
}

}  // namespace Torvane::Platform
