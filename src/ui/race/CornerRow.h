#pragma once

#include "runtime/SimFrame.h"
#include "ui/kit/NumberLabel.h"

namespace Torvane::Runtime {
class TrackLayout;
}

namespace Torvane::UI {

/// What comes next on a circuit: the next corner, or how far the car has turned while it slides.
class CornerRow : public Element {
public:
    CornerRow();

    void Reset();
    void Show(const Runtime::TrackLayout& layout, const Runtime::TrackFrame& track);

private:
    void ShowNextCorner(const Runtime::TrackLayout& layout, const Runtime::TrackFrame& track);

    Label* _name;
    NumberLabel* _distance;
    NumberLabel* _speed;
    NumberLabel* _slideAngle;
    bool _sliding = false;
};

}  // namespace Torvane::UI
