#pragma once

#include <string_view>

#include "ui/kit/ChartMesh.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// Shows one mesh. A chart puts what moves on a layer of its own, above the one that stands still.
class ChartLayer : public Element {
public:
    explicit ChartLayer(std::string_view className = {});

    ChartMesh Mesh;

    /// The mesh was drawn anew and is to be shown.
    void Commit() { MarkDirty(); }
    /// How often it was painted.
    int Repaints() const { return _repaints; }

private:
    int _repaints = 0;
};

}  // namespace Torvane::UI
