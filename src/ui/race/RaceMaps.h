#pragma once

#include "runtime/TrackLayout.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// The circuit from above, with the car on it.
class CircuitMap : public Element {
public:
    CircuitMap();

    /// Null on the drag strip.
    void SetLayout(const Runtime::TrackLayout* layout);
    /// In metres of the world.
    void PlaceCar(double x, double y);

private:
    const Runtime::TrackLayout* _layout = nullptr;
    Element& _car;
};

/// The drag strip from above, start at the bottom, with both cars.
class StripMap : public Element {
public:
    StripMap();

    /// In metres from the start line.
    void PlaceCars(double player, double opponent);

private:
    Element& _opponent;
    Element& _player;
};

}  // namespace Torvane::UI
