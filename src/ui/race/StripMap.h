#pragma once

#include "ui/race/MapDot.h"

namespace Torvane::UI {

/// The drag strip from above, start at the bottom, with both cars.
class StripMap : public Element {
public:
    StripMap();

    /// Moves both cars to places in metres from the start line.
    void PlaceCars(double player, double opponent);

private:
    MapDot& _opponent;
    MapDot& _player;
};

}  // namespace Torvane::UI
