#include "platform/text/GlyphAtlas.h"

#include <gtest/gtest.h>

using namespace Torvane::Platform;

TEST(GlyphAtlas, GrowsUntilItIsFullAndNeverDrawsOneGlyphOverAnother) {
    GlyphAtlas atlas;
    struct Kept {
        std::uint32_t Glyph;
        float Pixels;
        AtlasGlyph Place;
    };
    std::vector<Kept> kept;
    Font& font = Font::Regular();
    for (int i = 0; i < 20000 && !atlas.IsFull(); ++i) {
        const std::uint32_t glyph = font.GlyphOf(static_cast<char32_t>(0x4E00 + i % 5000));
        const auto pixels = static_cast<float>(20 + i % 7 * 20);
        const AtlasGlyph& place = atlas.Find(font, glyph, pixels, 0);
        if (place.Width > 0) kept.push_back({glyph, pixels, place});
    }
    EXPECT_TRUE(atlas.IsFull());
    EXPECT_EQ(atlas.Height(), GlyphAtlas::MaxHeight);
    EXPECT_GT(kept.size(), 500u);

    GlyphBitmap alone;
    for (std::size_t i = 0; i < kept.size(); i += 13) {
        const auto& [glyph, pixels, place] = kept[i];
        font.Draw(glyph, pixels, 0, alone);
        ASSERT_EQ(alone.Width, place.Width);
        ASSERT_EQ(alone.Height, place.Height);
        for (int y = 0; y < alone.Height; ++y)
            for (int x = 0; x < alone.Width; ++x)
                ASSERT_EQ(alone.Coverage[static_cast<std::size_t>(y * alone.Width + x)],
                          atlas.Texels()[static_cast<std::size_t>((place.Y + y) * GlyphAtlas::Width + place.X + x)]);
    }

    atlas.Clear();
    EXPECT_FALSE(atlas.IsFull());
    EXPECT_GT(atlas.Find(font, font.GlyphOf(U'转'), 40, 0).Width, 0);
}
