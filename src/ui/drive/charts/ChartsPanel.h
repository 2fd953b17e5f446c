#pragma once

#include <optional>
#include <vector>

#include "ui/drive/charts/ChartTile.h"
#include "ui/drive/charts/TelemetryStrip.h"
#include "ui/kit/Collapsible.h"

namespace Torvane::UI {

class CylinderMapChart;
class DynoMiniChart;
class FiringTimelineChart;
class GearboxChart;
class HeaderFlowChart;
class SectionChart;
class TailFlowChart;
class TuneSession;

/// The live charts of the engine, folded at first. What can't be seen costs nothing.
class ChartsPanel : public Collapsible {
public:
    ChartsPanel(DriveController& controller, TuneSession* session);

    // In seconds
    static constexpr float TextInterval = 0.1f, FastInterval = 1.0f / 30;

    // The charts in their order
    CylinderMapChart& CylinderMap() const { return *_cylinderMap; }
    SectionChart& Section() const { return *_section; }
    FiringTimelineChart& Timeline() const { return *_timeline; }
    HeaderFlowChart& Header() const { return *_header; }
    TailFlowChart& Tail() const { return *_tail; }
    GearboxChart& Gearbox() const { return *_gearbox; }
    SoundChart& Sound() const { return *_sound; }
    /// The chart of the predicted power; null without a session.
    DynoMiniChart* Dyno() const { return _dyno; }

    /// Called with every frame, and the part of the panel in which the page is seen.
    void Tick(float dt, const Rect& view);
    void SetPixelsPerPoint(float pixels);

private:
    template <class Tile, class... Args>
    Tile& Add(Element& grid, Args&&... args);
    void RebuildEngine();

    DriveController& _controller;
    Label* _hint;
    TelemetryStrip* _telemetry;
    std::vector<ChartTile*> _tiles;
    CylinderMapChart* _cylinderMap;
    SectionChart* _section;
    FiringTimelineChart* _timeline;
    HeaderFlowChart* _header;
    TailFlowChart* _tail;
    GearboxChart* _gearbox;
    SoundChart* _sound;
    DynoMiniChart* _dyno = nullptr;
    ChartContext _context;
    std::optional<ChartEngine> _engine;
    int _engineVersion = -1;
    // The time since the last drawing and the last texts, in seconds
    float _drawTimer = 1, _textTimer = 1;
};

}  // namespace Torvane::UI
