#include "ui/race/StripMap.h"

#include <algorithm>

#include "platform/painting/Painter.h"
#include "ui/race/TrackOutline.h"
#include "visuals/track/DragStripPlan.h"

namespace Torvane::UI {

namespace {

// In points: half the width of its road, and where start and finish lie
constexpr float HalfRoad = 34, RoadEnd = 6, StartAbove = 12, FreeHeight = 26;
/// So much of the way to the finish is shown.
constexpr float ShownShare = 1.12f;

void DrawStrip(Platform::Painter& painter) {
    const Rect box = painter.Content();
    if (!TrackOutline::Fits(box) || box.Height < FreeHeight) return;
    const float middle = box.Width / 2, left = middle - HalfRoad, right = middle + HalfRoad, bottom = box.Height - RoadEnd;
    const float start = box.Height - StartAbove, finish = start - (box.Height - FreeHeight) / ShownShare;
    painter.BeginPath();
    painter.MoveTo({left, RoadEnd});
    painter.LineTo({right, RoadEnd});
    painter.LineTo({right, bottom});
    painter.LineTo({left, bottom});
    painter.ClosePath();
    painter.Fill({0.36f, 0.38f, 0.42f, 0.9f});
    const auto line = [&](Point from, Point to, float width, const Color& color) {
        painter.BeginPath();
        painter.MoveTo(from);
        painter.LineTo(to);
        painter.Stroke(color, width);
    };
    line({middle, RoadEnd}, {middle, bottom}, 1.5f, {0.92f, 0.94f, 0.97f, 0.75f});
    line({left, start}, {right, start}, 2, {0.92f, 0.94f, 0.97f, 0.95f});
    line({left, finish}, {right, finish}, 3, {1, 0.54f, 0.12f, 1});
}

}  // namespace

StripMap::StripMap()
    : Element("rs-panel rs-map rs-strip rs-drag"), _opponent(Make<MapDot>("rs-strip__ai")), _player(Make<MapDot>()) {
    Pickable = false;
    SetPainter(DrawStrip);
}

void StripMap::PlaceCars(double player, double opponent) {
    const Rect box = ContentRect();
    if (box.Height <= FreeHeight) return;
    const auto place = [&](MapDot& dot, float lane, double metres) {
        const auto way = static_cast<float>(std::min<double>(ShownShare, metres / Visuals::DragStripPlan::FinishX));
        dot.Place({box.Width / 2 + lane, box.Height - StartAbove - (box.Height - FreeHeight) * way / ShownShare});
    };
    place(_player, HalfRoad / 2, player);
    place(_opponent, -HalfRoad / 2, opponent);
}

}  // namespace Torvane::UI
