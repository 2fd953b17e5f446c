#pragma once

#include <SDL_keyboard.h>

#include "platform/ui/Key.h"

namespace Torvane::Platform {

/// The key with this letter on it; on a keyboard without Latin letters the one in its place. None where the app doesn't
/// know it.
Key KeyOf(const SDL_Keysym& pressed);

}  // namespace Torvane::Platform
