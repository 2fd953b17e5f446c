#pragma once

#include "ui/kit/Ui.h"

// What keeps the frames of an interface with running numbers cheap.
namespace Torvane::UI {

/// The time between two changes of texts that follow the engine, in seconds.
inline constexpr float RefreshInterval = 0.066f;

/// Whether an element reaches into the part of the page that can be seen, or nearly so. What doesn't is left as it is.
inline bool OnScreen(const Element& element, const Rect& view) {
    constexpr float Margin = 40;
    const Rect box = element.WorldBounds();
    return box.Width > 0 && box.Bottom() >= view.Y - Margin && box.Y <= view.Bottom() + Margin;
}

}  // namespace Torvane::UI
