#include "ui/drive/charts/FiringTimelineChart.h"

#include <algorithm>
#include <cmath>

#include "base/Utf16.h"
#include "ui/kit/ChartColors.h"
#include "ui/kit/UiColors.h"

namespace Torvane::UI {

namespace {

constexpr double Stroke = 180;
constexpr float AxisHeight = 20, ColumnGap = 14;
/// So many rows fit into one column.
constexpr int LongestColumn = 32;
constexpr Text AngleTexts[] = {"0°", "180°", "360°", "540°", "720°"};

float RowHeightFor(int rows) { return rows <= 4 ? 26.0f : rows <= 8 ? 21.0f : rows <= 16 ? 16.0f : rows <= 24 ? 13.5f : 12.0f; }

}  // namespace

float FiringTimelineChart::Plan::Bottom() const { return RowHeight * static_cast<float>(Rows) + 4; }
float FiringTimelineChart::Plan::BarHeight() const { return std::max(RowHeight / 2, 4.0f); }

FiringTimelineChart::FiringTimelineChart() : ChartTile("逐缸点火时序", "chart-tile--timeline") {
    constexpr Text Swatches[] = {"power", "exhaust", "intake", "compress"};
    for (std::size_t stroke = 0; stroke < std::size(Swatches); stroke++)
        AddLegend(Swatches[stroke], ChartColors::StrokeNames[stroke]);
    AddLegend("cursor", "曲轴位置");
}

void FiringTimelineChart::OnEngine() {
    std::size_t longest = 1;
    for (const ChartEngine::Entry& entry : Engine()->Entries) longest = std::max(longest, Utf16Length(entry.Label.View()));
    _labelWidth = std::clamp(7 * static_cast<float>(longest) + 10, 24.0f, 52.0f);
}

FiringTimelineChart::Plan FiringTimelineChart::PlanFor(float width) const {
    const int count = Engine() ? std::max(1, Engine()->Count()) : 8;
    const int columns = count <= LongestColumn ? 1 : 2;
    return {columns, (count + columns - 1) / columns, RowHeightFor(count), columns == 1 ? width : (width - ColumnGap) / 2};
}

float FiringTimelineChart::DesiredHeight(float width) const { return PlanFor(width).Bottom() + AxisHeight + 4; }

FiringTimelineChart::Place FiringTimelineChart::PlaceOf(int row) const {
    return {row / _plan.Rows, 4 + _plan.RowHeight * (static_cast<float>(row % _plan.Rows) + 0.5f)};
}

float FiringTimelineChart::Left(int column) const { return (_plan.ColumnWidth + ColumnGap) * static_cast<float>(column); }

float FiringTimelineChart::X(int column, double degrees) const {
    return Left(column) + _labelWidth + (_plan.ColumnWidth - _labelWidth - 4) * static_cast<float>(degrees / ChartEngine::Cycle);
}

Rect FiringTimelineChart::Band(Place place) const {
    const float left = X(place.Column, 0);
    return {left, place.Y - _plan.RowHeight / 2, X(place.Column, ChartEngine::Cycle) - left, _plan.RowHeight};
}

void FiringTimelineChart::DrawStatic(ChartMesh& mesh, const Rect& area) {
    _plan = PlanFor(area.Width);
    DrawGrid(mesh);
    const float half = _plan.BarHeight() / 2 + 1.5f;
    for (int row = 0; row < Engine()->Count(); row++) {
        const ChartEngine::Entry& entry =
            Engine()->Entries[static_cast<std::size_t>(Engine()->Order[static_cast<std::size_t>(row)])];
        const Place place = PlaceOf(row);
        if (row % _plan.Rows % 2 == 0) mesh.FillRect(Band(place), ChartColors::Grid.WithAlpha(0.35f));
        for (int stroke = 0; stroke < 4; stroke++)
            DrawStroke(mesh, place, entry.Deg + stroke * Stroke,
                       ChartColors::Stroke(stroke).WithAlpha(stroke == ChartColors::Strokes::Power ? 0.62f : 0.38f));
        const float x = X(place.Column, entry.Deg);
        mesh.Line({x, place.Y - half}, {x, place.Y + half}, 1.6f, ChartColors::HotWhite.WithAlpha(0.95f));
        Labels().Place(entry.Label, X(place.Column, 0) - 5, place.Y, ChartLabels::Align::Right, "chart__label--row");
    }
}

void FiringTimelineChart::DrawGrid(ChartMesh& mesh) {
    for (int column = 0; column < _plan.Columns; column++)
        for (int i = 0; i <= 8; i++) {
            const float x = X(column, i * Stroke / 2);
            mesh.Line({x, 4}, {x, _plan.Bottom()}, 1, i % 2 == 0 ? ChartColors::GridStrong : ChartColors::Grid);
            // Two columns have room for every other angle.
            if (i % (2 * _plan.Columns) != 0) continue;
            Labels().Place(AngleTexts[i / 2], x, _plan.Bottom() + 10,
                           i == 0   ? ChartLabels::Align::Left
                           : i == 8 ? ChartLabels::Align::Right
                                    : ChartLabels::Align::Center);
        }
}

void FiringTimelineChart::DrawStroke(ChartMesh& mesh, Place place, double start, const Color& color) const {
    const double from = std::fmod(start, ChartEngine::Cycle), to = from + Stroke;
    DrawBar(mesh, place, from, std::min(to, ChartEngine::Cycle), color);
    if (to > ChartEngine::Cycle) DrawBar(mesh, place, 0, to - ChartEngine::Cycle, color);
}

void FiringTimelineChart::DrawBar(ChartMesh& mesh, Place place, double from, double to, const Color& color) const {
    // Leaves a gap between two strokes.
    const float left = X(place.Column, from) + 0.6f, width = X(place.Column, to) - 0.6f - left, height = _plan.BarHeight();
    if (width >= 0.5f) mesh.FillRect({left, place.Y - height / 2, width, height}, color);
}

void FiringTimelineChart::DrawDynamic(ChartMesh& mesh, const Rect& /*area*/, const ChartContext& context) {
    const ChartEngine& engine = *Engine();
    if (engine.Count() == 0) return;
    const ChartEngine::Entry& fired = engine.Entries[static_cast<std::size_t>(engine.FiringIndexAt(context.Crank))];
    _highlightedRow = context.Ready ? fired.OrderIndex : -1;
    if (context.Ready && context.Running) {
        const Place place = PlaceOf(_highlightedRow);
        mesh.FillRect(Band(place), UiColors::Accent.WithAlpha(0.1f));
        mesh.Glow({X(place.Column, fired.Deg), place.Y}, std::max(0.9f * _plan.RowHeight, 8.0f),
                  ChartColors::Power.WithAlpha(0.35f + 0.5f * static_cast<float>(context.Frame->FiringFlash)));
    }
    const float height = _plan.BarHeight() + 1;
    for (int row = 0; row < engine.Count(); row++) {
        const Place place = PlaceOf(row);
        const int stroke = ChartEngine::StrokeOf(engine.Phase(engine.Order[static_cast<std::size_t>(row)], context.Crank));
        mesh.FillRect({X(place.Column, context.Crank) - 2.5f, place.Y - height / 2, 5, height},
                      ChartColors::Stroke(stroke).WithAlpha(context.Turning ? 0.95f : 0.6f));
    }
    for (int column = 0; column < _plan.Columns; column++) {
        const float x = X(column, context.Crank);
        mesh.Line({x, 2}, {x, _plan.Bottom() + 2}, 1.4f, UiColors::Accent.WithAlpha(0.9f));
        mesh.FillTriangle({x, 5}, {x - 4, -1}, {x + 4, -1}, UiColors::Accent);
    }
}

void FiringTimelineChart::TickText(const ChartContext& context) {
    if (!Engine()) return;
    SetMeta(!context.Ready    ? Text("等待仿真")
            : context.Running ? Engine()->IntervalText
            : context.Turning ? Text("起动 / 滑行")
                              : Text("待机 · 曲轴静止"));
}

}  // namespace Torvane::UI
