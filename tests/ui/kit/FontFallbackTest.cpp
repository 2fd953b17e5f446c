#include "ui/kit/FontFallback.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "base/Utf16.h"
#include "platform/system/Files.h"
#include "platform/text/TextLayout.h"

using namespace Torvane;
using Platform::Font;

TEST(FontFallback, JoinsBothFontsOnce) {
    Font& regular = Font::Regular();
    Font& semiBold = Font::SemiBold();
    for (int i = 0; i < 2; ++i) UI::FontFallback::Install(regular, semiBold);
    Font* found = UI::FontFallback::SystemFont();
    ASSERT_NE(found, nullptr);
    EXPECT_TRUE(found->Name.View().starts_with("System fallback ("));
    EXPECT_NE(found->GlyphOf(U'涡'), 0u);
    for (const Font* font : {&regular, &semiBold}) EXPECT_EQ(std::ranges::count(font->Fallbacks(), found), font == found ? 0 : 1);
}

TEST(FontFallback, TheDeliveredFontsHaveEveryCharacterOfTheApp) {
    // Another computer may have no other font.
    const std::filesystem::path project = std::filesystem::path(TORVANE_TESTS).parent_path();
    std::set<std::string> characters;
    for (const char* folder : {"src", "data"})
        for (const auto& file : std::filesystem::recursive_directory_iterator(project / folder)) {
            const std::string text = file.is_regular_file() ? Platform::Files::ReadText(file.path()) : std::string();
            for (std::size_t at = 0, length = 0; at < text.size(); at += length) {
                length = Utf8SequenceLength(static_cast<unsigned char>(text[at]));
                if (length > 1) characters.insert(text.substr(at, length));
            }
        }
    ASSERT_GT(characters.size(), 500u);
    for (const bool bold : {false, true})
        for (const std::string& character : characters) {
            const Platform::PlacedGlyph glyph = Platform::LayOutText(character, {.Bold = bold}, 100).Glyphs.at(0);
            EXPECT_EQ(glyph.Font, (bold ? Font::SemiBold() : Font::Regular()).Id()) << character;
            EXPECT_NE(glyph.Glyph, 0u) << character;
        }
}
