#include "platform/system/Clipboard.h"

#include <SDL.h>

#include <memory>
#include <stdexcept>

namespace Torvane::Platform {

void Clipboard::Put(const Text& text) {
    if (SDL_SetClipboardText(text.Data()) != 0) throw std::runtime_error(SDL_GetError());
}

Text Clipboard::Get() {
    const std::unique_ptr<char, decltype(&SDL_free)> text(SDL_GetClipboardText(), &SDL_free);
    return text ? Text(std::string_view(text.get())) : Text();
}

}  // namespace Torvane::Platform
