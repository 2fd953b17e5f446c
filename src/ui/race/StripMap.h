#pragma once

#include "ui/kit/Ui.h"

namespace Torvane::UI {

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
