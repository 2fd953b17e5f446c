#include "ui/race/CircuitMap.h"

#include "platform/painting/Painter.h"
#include "ui/race/TrackOutline.h"

namespace Torvane::UI {

namespace {

constexpr float SmallestMap = 8, MapMargin = 9;
/// From a dot's corner to its middle.
constexpr float DotRadius = 4;
constexpr TrackOutline::Pen MapPen{{0.92f, 0.94f, 0.97f, 0.9f}, 2.4f, 5, 260};

}  // namespace

CircuitMap::CircuitMap() : Element("rs-panel rs-map rs-circuit"), _car(Ui::Box("rs-map__dot", *this)) {
    Pickable = _car.Pickable = false;
    SetPainter([this](Platform::Painter& painter) {
        const Rect box = painter.Content();
        if (_layout && box.Width >= SmallestMap && box.Height >= SmallestMap)
            TrackOutline(*_layout, box, MapMargin).Draw(painter, MapPen);
    });
}

void CircuitMap::SetLayout(const Runtime::TrackLayout& layout) {
    _layout = &layout;
    MarkDirty();
}

void CircuitMap::PlaceCar(double x, double y) {
    const Rect box = ContentRect();
    if (!_layout || box.Width < SmallestMap || box.Height < SmallestMap) return;
    const Point place = TrackOutline(*_layout, box, MapMargin).At(x, y);
    _car.SetTranslate(place.X - DotRadius, place.Y - DotRadius);
}

}  // namespace Torvane::UI
