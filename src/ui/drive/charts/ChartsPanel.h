#pragma once

#include <optional>
#include <vector>

#include "ui/drive/charts/ChartTile.h"
#include "ui/drive/charts/TelemetryStrip.h"
#include "ui/kit/Collapsible.h"

namespace Torvane::UI {

class GearboxChart;
class TuneSession;

/// The live charts of the engine, folded at first. What can't be seen costs nothing.
class ChartsPanel : public Collapsible {
public:
    ChartsPanel(DriveController& controller, TuneSession* session);

    /// With every frame, and the part of the panel in which the page is seen.
    void Tick(float dt, const Rect& view);
    void SetPixelsPerPoint(float pixels);

private:
    template <class Tile, class... Args>
    Tile& Add(Element& grid, Args&&... args);
    void RebuildEngine();

    DriveController& _controller;
    TelemetryStrip* _telemetry;
    std::vector<ChartTile*> _tiles;
    GearboxChart* _gearbox;
    ChartContext _context;
    std::optional<ChartEngine> _engine;
    int _engineVersion = -1;
    // Since the last drawing and the last texts, in seconds
    float _drawTimer = 1, _textTimer = 1;
};

}  // namespace Torvane::UI
