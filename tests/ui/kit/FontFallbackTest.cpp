#include "ui/kit/FontFallback.h"

#include <gtest/gtest.h>

#include <algorithm>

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
