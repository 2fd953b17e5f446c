#include "ui/race/CircuitMap.h"

#include "platform/painting/Painter.h"
#include "ui/race/TrackOutline.h"

namespace Torvane::UI {

namespace {

constexpr float MapMargin = 9;
constexpr TrackOutline::Pen MapPen{{0.92f, 0.94f, 0.97f, 0.9f}, 2.4f, 5, 260};

}  // namespace

CircuitMap::CircuitMap() : Element("rs-panel rs-map rs-circuit"), _car(Make<MapDot>()) {
    Pickable = false;
    SetPainter([this](Platform::Painter& painter) {
        const Rect box = painter.Content();
        if (_layout && TrackOutline::Fits(box)) TrackOutline(*_layout, box, MapMargin).Draw(painter, MapPen);
    });
}

void CircuitMap::SetLayout(const Runtime::TrackLayout& layout) {
    _layout = &layout;
    MarkDirty();
}

void CircuitMap::PlaceCar(double x, double y) {
    const Rect box = ContentRect();
    if (_layout && TrackOutline::Fits(box)) _car.Place(TrackOutline(*_layout, box, MapMargin).At(x, y));
}

}  // namespace Torvane::UI
