#include "platform/app/Keys.h"

namespace Torvane::Platform {

namespace {

struct KnownKey {
    SDL_Keycode Code;
    SDL_Scancode Place;
    Platform::Key Key;
};

constexpr KnownKey Known[] = {
    {SDLK_SPACE, SDL_SCANCODE_SPACE, Key::Space},
    {SDLK_w, SDL_SCANCODE_W, Key::W},
    {SDLK_a, SDL_SCANCODE_A, Key::A},
    {SDLK_s, SDL_SCANCODE_S, Key::S},
    {SDLK_d, SDL_SCANCODE_D, Key::D},
    {SDLK_q, SDL_SCANCODE_Q, Key::Q},
    {SDLK_e, SDL_SCANCODE_E, Key::E},
    {SDLK_r, SDL_SCANCODE_R, Key::R},
    {SDLK_x, SDL_SCANCODE_X, Key::X},
    {SDLK_f, SDL_SCANCODE_F, Key::F},
    {SDLK_b, SDL_SCANCODE_B, Key::B},
    {SDLK_m, SDL_SCANCODE_M, Key::M},
    {SDLK_c, SDL_SCANCODE_C, Key::C},
    {SDLK_v, SDL_SCANCODE_V, Key::V},
    {SDLK_1, SDL_SCANCODE_1, Key::Digit1},
    {SDLK_2, SDL_SCANCODE_2, Key::Digit2},
    {SDLK_3, SDL_SCANCODE_3, Key::Digit3},
    {SDLK_4, SDL_SCANCODE_4, Key::Digit4},
    {SDLK_LEFT, SDL_SCANCODE_LEFT, Key::Left},
    {SDLK_RIGHT, SDL_SCANCODE_RIGHT, Key::Right},
    {SDLK_UP, SDL_SCANCODE_UP, Key::Up},
    {SDLK_DOWN, SDL_SCANCODE_DOWN, Key::Down},
    {SDLK_LSHIFT, SDL_SCANCODE_LSHIFT, Key::LeftShift},
    {SDLK_RSHIFT, SDL_SCANCODE_RSHIFT, Key::RightShift},
    {SDLK_LCTRL, SDL_SCANCODE_LCTRL, Key::LeftControl},
    {SDLK_RCTRL, SDL_SCANCODE_RCTRL, Key::RightControl},
    {SDLK_RETURN, SDL_SCANCODE_RETURN, Key::Return},
    {SDLK_KP_ENTER, SDL_SCANCODE_KP_ENTER, Key::KeypadEnter},
    {SDLK_ESCAPE, SDL_SCANCODE_ESCAPE, Key::Escape},
    // The back button of a phone
    {SDLK_AC_BACK, SDL_SCANCODE_AC_BACK, Key::Escape},
    {SDLK_TAB, SDL_SCANCODE_TAB, Key::Tab},
    {SDLK_BACKSPACE, SDL_SCANCODE_BACKSPACE, Key::Backspace},
    {SDLK_DELETE, SDL_SCANCODE_DELETE, Key::Delete},
    {SDLK_HOME, SDL_SCANCODE_HOME, Key::Home},
    {SDLK_END, SDL_SCANCODE_END, Key::End},
};

}  // namespace

Key KeyOf(const SDL_Keysym& pressed) {
    for (const KnownKey& known : Known)
        if (known.Code == pressed.sym) return known.Key;
    const bool latin = pressed.sym < 0x80 || (pressed.sym & SDLK_SCANCODE_MASK) != 0;
    if (latin) return Key::None;
    for (const KnownKey& known : Known)
        if (known.Place == pressed.scancode) return known.Key;
    return Key::None;
}

}  // namespace Torvane::Platform
