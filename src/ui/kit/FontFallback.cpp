#include "ui/kit/FontFallback.h"

#include <exception>
#include <utility>

namespace Torvane::UI {

using Platform::Font;

namespace {

constexpr std::string_view Families[] = {"PingFang SC",     "Noto Sans CJK SC",   "Noto Sans SC",        "Source Han Sans SC",
                                         "Microsoft YaHei", "Microsoft YaHei UI", "Droid Sans Fallback", "Hiragino Sans GB"};

Font* systemFont = nullptr;

Font* Search() {
    for (const std::string_view family : Families) {
        try {
            if (Font* font = Font::FindInstalled(family, "Regular")) {
                font->Name = "System fallback (" + std::string(family) + ")";
                return font;
            }
        } catch (const std::exception&) {
            // A damaged font file is no reason to do without the next family.
        }
    }
    return nullptr;
}

}  // namespace

void FontFallback::Install(Font& primary, Font& secondary) {
    static bool installed = false;
    if (std::exchange(installed, true)) return;
    systemFont = Search();
    if (!systemFont) return;
    primary.AddFallback(*systemFont);
    secondary.AddFallback(*systemFont);
}

Font* FontFallback::SystemFont() { return systemFont; }

}  // namespace Torvane::UI
