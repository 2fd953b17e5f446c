#pragma once

#include "platform/text/Font.h"

namespace Torvane::UI {

/// Finds an installed font that can draw Chinese, for the characters that the app's own fonts lack.
struct FontFallback {
    /// Searches once, whether it finds one or not.
    static void Install(Platform::Font& primary, Platform::Font& secondary);
    /// The system's font; null without one.
    static Platform::Font* SystemFont();
};

}  // namespace Torvane::UI
