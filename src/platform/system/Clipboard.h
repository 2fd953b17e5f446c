#pragma once

#include "base/Text.h"

namespace Torvane::Platform {

/// The system's clipboard, while there is an application.
struct Clipboard {
    /// Throws when the system refuses.
    static void Put(const Text& text);
    /// Empty when there is no text.
    static Text Get();
};

}  // namespace Torvane::Platform
