#pragma once

#include <SDL_keyboard.h>

#include "platform/ui/Key.h"

namespace Torvane::Platform {

/// By the letter on the key; on a keyboard without Latin letters by its place. None for a key that the app doesn't know.
Key KeyOf(const SDL_Keysym& pressed);

}  // namespace Torvane::Platform
