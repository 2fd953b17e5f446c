#pragma once

#include <cstdint>

namespace Torvane::Platform {

/// The keys that the app knows.
enum class Key : std::uint8_t {
    None,
    Space,
    W,
    A,
    S,
    D,
    Q,
    E,
    R,
    X,
    F,
    B,
    M,
    C,
    V,
    Digit1,
    Digit2,
    Digit3,
    Digit4,
    Left,
    Right,
    Up,
    Down,
    LeftShift,
    RightShift,
    LeftControl,
    RightControl,
    Return,
    KeypadEnter,
    Escape,
    Tab,
    Backspace,
    Delete,
    Home,
    End,
    Count,
};

}  // namespace Torvane::Platform
