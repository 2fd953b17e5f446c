#pragma once

#include <span>

#include "ui/kit/ChartMesh.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// What the charts of header and tail share.
struct ExhaustPipes {
    /// Cold, as a cut along it shows the wall and the inside.
    static void Draw(ChartMesh& mesh, std::span<const Point> points, float width, float bore);
    /// "812°C"
    static Text Temperature(double celsius);
};

}  // namespace Torvane::UI
