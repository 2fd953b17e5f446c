#include "ui/race/NextCorner.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Torvane::UI {

namespace {

constexpr double LookAheadM = 700;
/// Wider bends count as straight.
constexpr double Straight = 1.0 / 260;

// Left and right, by the angle through which the whole bend turns
constexpr Text Kink[] = {"左小弯", "右小弯"}, Bend[] = {"左弯", "右弯"}, Square[] = {"左直角弯", "右直角弯"},
               Hairpin[] = {"左发卡弯", "右发卡弯"};

const Text& NameOf(double degrees, bool right) {
    const Text* names = degrees >= 150 ? Hairpin : degrees >= 75 ? Square : degrees >= 48 ? Bend : Kink;
    return names[right ? 1 : 0];
}

}  // namespace

std::optional<NextCorner> NextCorner::Find(const Runtime::TrackLayout& layout, double s) {
    const int here = static_cast<int>(s / layout.StepM), reach = static_cast<int>(LookAheadM / layout.StepM);
    const auto curvature = [&](int ahead) {
        const int index = (here + ahead) % layout.Samples;
        return layout.Curvature[static_cast<std::size_t>(index < 0 ? index + layout.Samples : index)];
    };
    const auto bends = [&](int ahead) { return std::fabs(curvature(ahead)) >= Straight; };

    int entry = 0;
    while (entry < reach && !bends(entry)) entry++;
    if (entry == reach) return {};

    const bool right = curvature(entry) < 0;
    const auto belongs = [&](int ahead) { return bends(ahead) && (curvature(ahead) < 0) == right; };
    int first = entry;
    while (first > -reach && belongs(first - 1)) first--;

    NextCorner corner{.DistanceM = layout.StepM * entry};
    double angle = 0;
    for (int i = first; i < entry + reach && belongs(i); i++) {
        const double bend = std::fabs(curvature(i));
        if (i >= entry) corner.PeakCurvature = std::max(corner.PeakCurvature, bend);
        angle += bend * layout.StepM;
    }
    corner.Name = NameOf(angle * 180 / std::numbers::pi, right);
    return corner;
}

}  // namespace Torvane::UI
