#pragma once

#include "runtime/TrackLayout.h"
#include "ui/race/MapDot.h"

namespace Torvane::UI {

/// The circuit from above, with the car on it.
class CircuitMap : public Element {
public:
    CircuitMap();

    void SetLayout(const Runtime::TrackLayout& layout);
    /// Moves the car's dot to a place in metres of the world.
    void PlaceCar(double x, double y);

private:
    const Runtime::TrackLayout* _layout = nullptr;
    MapDot& _car;
};

}  // namespace Torvane::UI
