#pragma once

#include <optional>

#include "runtime/TrackLayout.h"

namespace Torvane::UI {

/// The next bend of a circuit, as a driver is told of it.
struct NextCorner {
    /// To its beginning; 0 in the bend.
    double DistanceM = 0;
    /// Of what still lies ahead, in 1/m.
    double PeakCurvature = 0;
    /// "左直角弯"
    Text Name;

    /// None within 700 m. The place is in metres from the start line.
    static std::optional<NextCorner> Find(const Runtime::TrackLayout& layout, double s);
};

}  // namespace Torvane::UI
