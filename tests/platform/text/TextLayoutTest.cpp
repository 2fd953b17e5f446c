#include "platform/text/TextLayout.h"

#include <gtest/gtest.h>

#include <limits>
#include <string>

#include "platform/text/Font.h"

using namespace Torvane::Platform;

namespace {

constexpr float Endless = std::numeric_limits<float>::infinity();

// At 10 points a Chinese character is 10 wide.
std::vector<std::string> Lines(std::string_view text, float maxWidth, bool ellipsis = false) {
    std::vector<std::string> lines;
    const TextLayout& layout = LayOutText(text, {.Size = 10}, maxWidth, ellipsis);
    for (const TextLine& line : layout.Lines) {
        EXPECT_LE(line.Width, maxWidth + 0.001f) << text;
        lines.emplace_back(text.substr(line.FirstByte, line.ByteCount));
    }
    return lines;
}

using Strings = std::vector<std::string>;

}  // namespace

TEST(TextLayout, BreaksLinesWhereChineseAndLatinTextMay) {
    EXPECT_EQ(Lines("燃油余量低", Endless), Strings{"燃油余量低"});
    EXPECT_EQ(Lines("燃油余量低", 30), (Strings{"燃油余", "量低"}));
    EXPECT_EQ(Lines("第一行\n\n第三行\n", Endless), (Strings{"第一行", "", "第三行", ""}));
    EXPECT_EQ(Lines("", 30), Strings{""});
    // The mark that ends a sentence takes its character along, an opening one goes with what follows.
    EXPECT_EQ(Lines("燃油余量。低", 40), (Strings{"燃油余", "量。低"}));
    EXPECT_EQ(Lines("燃油余（低）", 40), (Strings{"燃油余", "（低）"}));
    EXPECT_EQ(Lines("燃油余量！”低", 40), (Strings{"燃油余", "量！”低"}));
    // Spaces hang out at a line's end; words stay whole while they fit at all.
    EXPECT_EQ(Lines("engine speed 转速", 40), (Strings{"engine ", "speed ", "转速"}));
    EXPECT_EQ(Lines("转速engine", 45), (Strings{"转速", "engine"}));
    EXPECT_EQ(Lines("1234567890", 30), (Strings{"12345", "67890"}));
    // Too narrow for anything: a character a line.
    EXPECT_EQ(LayOutText("燃油", {.Size = 10}, 3).Lines.size(), 2u);
    // No width at all asks how wide the widest word is.
    const float word = LayOutText("engine", {.Size = 10}, Endless).Width;
    EXPECT_EQ(LayOutText("an engine 转速", {.Size = 10}, 0).Width, word);
}

TEST(TextLayout, CutsALongLineWithDots) {
    const TextLayout whole = LayOutText("燃油余量低", {.Size = 10}, 50, true);
    EXPECT_EQ(whole.Glyphs.size(), 5u);
    const TextLayout cut = LayOutText("燃油 余量低", {.Size = 10}, 34, true);
    ASSERT_EQ(cut.Glyphs.size(), 3u);
    EXPECT_EQ(cut.Glyphs[2].Glyph, Font::Regular().GlyphOf(U'…'));
    EXPECT_FLOAT_EQ(cut.Width, 30);
    EXPECT_EQ(cut.Lines.size(), 1u);
}

TEST(TextLayout, HasTheMeasuresThatTheDialsRelyOn) {
    for (const bool bold : {false, true}) {
        const TextLayout digits = LayOutText("0123456789", {.Size = 100, .Bold = bold, .TabularDigits = true}, Endless);
        EXPECT_FLOAT_EQ(digits.LineHeight, 144.8f);
        EXPECT_FLOAT_EQ(digits.Ascent, 116);
        for (const PlacedGlyph& glyph : digits.Glyphs) EXPECT_FLOAT_EQ(glyph.Advance, digits.Glyphs[0].Advance);
    }
    EXPECT_FLOAT_EQ(LayOutText("8", {.Size = 100, .LetterSpacing = -0.035f}, Endless).Width, 52);
    EXPECT_FLOAT_EQ(LayOutText("·", {.Size = 100}, Endless).Width, 28);
    const TextLayout spaced = LayOutText("甲\n乙", {.Size = 10, .LineHeight = 2}, Endless);
    EXPECT_FLOAT_EQ(spaced.Height, 40);
    EXPECT_FLOAT_EQ(spaced.Glyphs[1].Pen.Y - spaced.Glyphs[0].Pen.Y, 20);
    EXPECT_NEAR(spaced.Ascent, 11.6f + (20 - 14.48f) / 2, 0.001f);
}

TEST(TextLayout, KeepsSpacesAndTellsWhereEachCharacterBegins) {
    const TextLayout text = LayOutText(" 转a", {.Size = 10}, Endless);
    ASSERT_EQ(text.Glyphs.size(), 3u);
    EXPECT_EQ(text.Glyphs[2].Byte, 4u);
    EXPECT_FLOAT_EQ(text.Glyphs[1].Pen.X, 2.24f);
    // Broken UTF-8 is shown as such and ends.
    EXPECT_EQ(LayOutText("a\xE8\xBD", {.Size = 10}, Endless).Glyphs.size(), 3u);
}

TEST(TextLayout, AsksFallbackFontsForMissingCharacters) {
    const char32_t rare = U'ა';  // Georgian
    ASSERT_EQ(Font::Regular().GlyphOf(rare), 0u);
    EXPECT_EQ(LayOutText("ა", {}, Endless).Glyphs[0].Glyph, 0u);

    Font* other = Font::FindInstalled("DejaVu Sans", "Book");
    if (!other) GTEST_SKIP() << "DejaVu Sans is not installed";
    Font::Regular().AddFallback(*other);
    Font::Regular().AddFallback(*other);
    EXPECT_EQ(Font::Regular().Fallbacks().size(), 1u);
    const TextLayout text = LayOutText("转ა", {}, Endless);
    EXPECT_EQ(text.Glyphs[0].Font, Font::Regular().Id());
    EXPECT_EQ(text.Glyphs[1].Font, other->Id());
    EXPECT_EQ(text.Glyphs[1].Glyph, other->GlyphOf(rare));
}

TEST(Font, FindsInstalledFamiliesByTheirExactNameOnly) {
    EXPECT_NE(Font::FindInstalled("Noto Sans CJK SC", "Regular"), nullptr);
    EXPECT_EQ(Font::FindInstalled("Noto Sans CJK", "Regular"), nullptr);
    EXPECT_EQ(Font::FindInstalled("PingFang SC", "Regular"), nullptr);
}
