#pragma once

#include <functional>
#include <memory>

#include "runtime/TrackLayout.h"
#include "ui/kit/Modal.h"

namespace Torvane::UI {

/// Lets the user choose a circuit by its outline.
struct TrackPickerDialog {
    /// The last one is marked; null before the first race.
    static std::shared_ptr<Modal> Create(const Runtime::TrackLayout* last,
                                         std::function<void(const Runtime::TrackLayout&)> chosen);
    /// North is up; a mark crosses the road at the start line.
    static void DrawOutline(Platform::Painter& painter, const Runtime::TrackLayout& layout);
};

}  // namespace Torvane::UI
