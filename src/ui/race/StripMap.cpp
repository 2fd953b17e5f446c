#include "ui/race/StripMap.h"

#include <algorithm>

#include "platform/painting/Painter.h"

namespace Torvane::UI {

namespace {

constexpr float SmallestMap = 8;
/// From a dot's corner to its middle.
constexpr float DotRadius = 4;

// In points: half the width of its road, and where start and finish lie
constexpr float HalfRoad = 34, RoadEnd = 6, StartAbove = 12, FreeHeight = 26;
constexpr double FinishM = 400;
/// So much of the way to the finish is shown.
constexpr float ShownShare = 1.12f;

Element& MakeDot(Element& map, std::string_view classes) {
    Element& dot = Ui::Box(classes, map);
    dot.Pickable = false;
    return dot;
}

void DrawStrip(Platform::Painter& painter) {
    const Rect box = painter.Content();
    if (box.Width < SmallestMap || box.Height < FreeHeight) return;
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
    : Element("rs-panel rs-map rs-strip rs-drag"),
      _opponent(MakeDot(*this, "rs-map__dot rs-strip__ai")),
      _player(MakeDot(*this, "rs-map__dot")) {
    Pickable = false;
    SetPainter(DrawStrip);
}

void StripMap::PlaceCars(double player, double opponent) {
    const Rect box = ContentRect();
    if (box.Height <= FreeHeight) return;
    const auto place = [&](Element& dot, float lane, double metres) {
        const auto way = static_cast<float>(std::min<double>(ShownShare, metres / FinishM));
        dot.SetTranslate(box.Width / 2 + lane,
                         box.Height - StartAbove - DotRadius - (box.Height - FreeHeight) * way / ShownShare);
    };
    place(_player, HalfRoad / 2 - DotRadius, player);
    place(_opponent, -HalfRoad / 2 - DotRadius, opponent);
}

}  // namespace Torvane::UI
