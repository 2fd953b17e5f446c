#pragma once

#include <cstdint>
#include <string_view>

#include "platform/ui/Element.h"

namespace Torvane::UI {

enum class Breakpoint : std::uint8_t { Phone, Tablet, Desktop, Wide };

/// How large the interface is shown, and which of its layouts fits. The app's switches "--scale" and "--touch" decide
/// before the device does.
struct UiScaler {
    /// Worked with fingers alone.
    static bool IsTouchDevice();
    /// Pixels per point for a surface of so many pixels.
    static float ComputeScale(float pixelWidth, float pixelHeight);
    /// The breakpoint of a width in points.
    static Breakpoint BreakpointFor(float logicalWidth);
    static std::string_view ClassOf(Breakpoint breakpoint);
    /// Leaves the class of this breakpoint alone on the root.
    static void ApplyBreakpoint(Platform::Element& root, Breakpoint breakpoint);
};

}  // namespace Torvane::UI
