#pragma once

#include "runtime/TrackLayout.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// A circuit fitted into a box, with north up.
class TrackOutline {
public:
    /// Smaller boxes have no room for one.
    static bool Fits(const Rect& box) { return box.Width >= 8 && box.Height >= 8; }

    TrackOutline(const Runtime::TrackLayout& layout, const Rect& box, float margin);

    /// The place in the box of a place of the circuit, given in metres.
    Point At(double x, double y) const;

    struct Pen {
        Color Road;
        float Width;
        /// Half the length of the mark across the start line.
        float StartMark;
        /// About how many points the outline has.
        int Points;
    };
    void Draw(Platform::Painter& painter, const Pen& pen) const;

private:
    const Runtime::TrackLayout& _layout;
    double _scale, _left, _top;
};

}  // namespace Torvane::UI
