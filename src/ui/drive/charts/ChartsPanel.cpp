#include "ui/drive/charts/ChartsPanel.h"

#include "physics/values/Js.h"
#include "tuning/model/TuningModel.h"
#include "ui/drive/charts/CylinderMapChart.h"
#include "ui/drive/charts/DynoMiniChart.h"
#include "ui/drive/charts/FiringTimelineChart.h"
#include "ui/drive/charts/GearboxChart.h"
#include "ui/drive/charts/HeaderFlowChart.h"
#include "ui/drive/charts/SectionChart.h"
#include "ui/drive/charts/TailFlowChart.h"
#include "ui/kit/Refreshing.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

namespace {

/// A frame that comes a little early draws, too.
constexpr float DrawInterval = 0.94f * ChartsPanel::FastInterval;

constexpr Text OwnOrderHint = "按发动机真实的点火顺序、曲轴转角和连杆比实时绘制；收起后停止计算和绘制，不额外耗电。";
/// The library doesn't know in which order its engines fire.
constexpr Text EvenFiringHint = "按均匀点火示意（非原厂点火顺序）、曲轴转角和连杆比实时绘制；收起后停止计算和绘制，不额外耗电。";

bool FiresInItsOwnOrder(const Physics::JsonValue& profile) {
    const bool rotary = Physics::Js::Is(profile, "geometryKind", "rotary");
    return rotary || !Physics::Js::Is(profile["catalogCalibration"], "firingOrderSource", "uniform-demonstrator");
}

}  // namespace

ChartsPanel::ChartsPanel(DriveController& controller, TuneSession* session)
    : Collapsible({}, "二维机械剖面 · 波形 · 测功", false), _controller(controller) {
    AddClass("charts-panel");
    _hint = &Ui::Text(OwnOrderHint, "caption charts-panel__hint", Content);
    _telemetry = &Content.Make<TelemetryStrip>();
    Element& grid = Ui::Box("charts-grid", Content);
    _cylinderMap = &Add<CylinderMapChart>(grid);
    _section = &Add<SectionChart>(grid);
    _timeline = &Add<FiringTimelineChart>(grid);
    _header = &Add<HeaderFlowChart>(grid);
    _tail = &Add<TailFlowChart>(grid);
    _gearbox = &Add<GearboxChart>(grid, controller);
    _sound = &Add<SoundChart>(grid);
    if (session) _dyno = &Add<DynoMiniChart>(grid, session->Dyno);
    Toggled.Add([this](bool expanded) {
        // The first frame shows everything.
        if (expanded) _drawTimer = _textTimer = 1;
    });
}

template <class Tile, class... Args>
Tile& ChartsPanel::Add(Element& grid, Args&&... args) {
    Element& cell = Ui::Layer("chart-cell", grid);
    Tile& tile = cell.Make<Tile>(std::forward<Args>(args)...);
    _tiles.push_back(&tile);
    return tile;
}

void ChartsPanel::SetPixelsPerPoint(float pixels) {
    for (ChartTile* tile : _tiles) tile->SetPixelsPerPoint(pixels);
}

void ChartsPanel::RebuildEngine() {
    _engineVersion = _controller.Engine.Version;
    _engine = ChartEngine::Build(_controller.Model);
    _hint->SetText(FiresInItsOwnOrder(_controller.Model.CurrentProfile()) ? OwnOrderHint : EvenFiringHint);
    for (ChartTile* tile : _tiles) tile->SetEngine(*_engine);
    const EngineInfo& info = _controller.Engine;
    _gearbox->SetGears(info.Ratios, info.ForwardGears, info.FinalDrive);
}

void ChartsPanel::Tick(float dt, const Rect& view) {
    if (!Expanded() || !OnScreen(Content, view)) return;
    _drawTimer += dt;
    _textTimer += dt;
    const bool draws = _drawTimer >= DrawInterval, writes = _textTimer >= TextInterval;
    if (!draws && !writes) return;
    if (!_engine || _engineVersion != _controller.Engine.Version) RebuildEngine();
    _context.Fill(_controller, _drawTimer);
    if (draws) _drawTimer = 0;
    if (writes) _textTimer = 0;
    for (ChartTile* tile : _tiles) {
        if (!OnScreen(*tile, view)) continue;
        if (draws) tile->Tick(_context);
        if (writes) tile->TickText(_context);
    }
    if (writes && OnScreen(*_telemetry, view)) _telemetry->Refresh(_context, &*_engine);
}

}  // namespace Torvane::UI
