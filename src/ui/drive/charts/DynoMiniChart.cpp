#include "ui/drive/charts/DynoMiniChart.h"

#include <algorithm>
#include <cmath>

#include "physics/simulation/EngineOutput.h"
#include "physics/values/JsMath.h"
#include "ui/kit/ChartColors.h"
#include "ui/kit/PageText.h"
#include "ui/kit/UiColors.h"
#include "ui/session/DynoCurveCache.h"

namespace Torvane::UI {

using PageText::Rpm;
using PageText::Whole;

namespace {

/// Air above the curves.
constexpr double Headroom = 1.14;
// Weak engines don't fill the plot.
constexpr double LowestPs = 80, LowestTorque = 120;

}  // namespace

DynoMiniChart::DynoMiniChart(DynoCurveCache& dyno) : ChartTile("预测测功曲线", "chart-tile--dyno"), _dyno(dyno) {
    SetMeta("全油门预测");
    Element& row = Ui::Box("chart-inline", Foot());
    Ui::Text("当前", "chart-inline__label", row);
    _power = &row.Make<NumberLabel>(" PS", "chart-inline__value chart-inline__value--accent");
    _torque = &row.Make<NumberLabel>(" N·m", "chart-inline__value chart-inline__value--ok");
    _peak = &Ui::Text({}, "chart-tile__note", Foot());
    Ui::Show(Foot(), true);
}

float DynoMiniChart::DesiredHeight(float width) const { return std::clamp(width * 0.5f, 160.0f, 260.0f); }

std::size_t DynoMiniChart::PointCount() const { return std::min(_line.size(), _dyno.Rpm.size()); }

Point DynoMiniChart::At(double rpm, double value, double top) const {
    const double along = (rpm - _dyno.Start) / std::max(1.0, _dyno.Redline - _dyno.Start), up = std::max(0.0, value) / top;
    return {_plot.X + _plot.Width * static_cast<float>(along), _plot.Bottom() - _plot.Height * static_cast<float>(up)};
}

void DynoMiniChart::DrawCurve(ChartMesh& mesh, std::span<const double> values, double top, float width, const Color& color) {
    const std::size_t count = PointCount();
    for (std::size_t i = 0; i < count; i++) _line[i] = At(_dyno.Rpm[i], values[i], top);
    mesh.Polyline({_line.data(), count}, width, color);
}

void DynoMiniChart::DrawStatic(ChartMesh& mesh, const Rect& area) {
    _plot = {8, 18, area.Width - 16, area.Height - 38};
    for (int i = 0; i <= 4; i++) {
        const float x = _plot.X + _plot.Width * static_cast<float>(i) / 4, y = _plot.Y + _plot.Height * static_cast<float>(i) / 4;
        mesh.Line({_plot.X, y}, {_plot.Right(), y}, 1, ChartColors::Grid);
        mesh.Line({x, _plot.Y}, {x, _plot.Bottom()}, 1, ChartColors::Grid);
    }
    const std::size_t count = PointCount();
    if (count < 2) return;
    const auto top = [&](const std::vector<double>& values, double lowest) {
        return Headroom *
               std::max(lowest, *std::max_element(values.begin(), values.begin() + static_cast<std::ptrdiff_t>(count)));
    };
    _maxPs = top(_dyno.Ps, LowestPs);
    _maxTorque = top(_dyno.Torque, LowestTorque);
    DrawCurve(mesh, _dyno.WheelPs, _maxPs, 1.2f, UiColors::Accent.WithAlpha(0.35f));
    DrawCurve(mesh, _dyno.Torque, _maxTorque, 2, UiColors::Ok);
    DrawCurve(mesh, _dyno.Ps, _maxPs, 2.4f, UiColors::Accent);

    using enum ChartLabels::Align;
    Labels().Place(Whole(_maxPs) + " PS", _plot.X, 8, Left, "chart__label--accent");
    Labels().Place(Whole(_maxTorque) + " N·m", _plot.Right(), 8, Right, "chart__label--ok");
    Labels().Place(Rpm(_dyno.Start), _plot.X, _plot.Bottom() + 10);
    Labels().Place(Rpm(_dyno.Redline) + " · 红线", _plot.Right(), _plot.Bottom() + 10, Right);
}

void DynoMiniChart::DrawDynamic(ChartMesh& mesh, const Rect& /*area*/, const ChartContext& context) {
    _dyno.Update(static_cast<double>(context.Dt));
    if (_dyno.Version != _drawnVersion) {
        _drawnVersion = _dyno.Version;
        _peak->SetText(PeakText());
        InvalidateStatic();
    }
    if (PointCount() < 2 || !context.Ready) return;
    const double rpm = std::max(_dyno.Start, std::min(_dyno.Redline, context.Frame->Rpm));
    const float x = At(rpm, 0, 1).X;
    mesh.DashedLine({x, _plot.Y}, {x, _plot.Bottom()}, 1.2f, 4, 4, UiColors::Text2.WithAlpha(0.6f));
    if (!context.Running) return;
    const Point power = At(rpm, context.Frame->Systems.PowerKw / Physics::KwPerPs, _maxPs);
    mesh.Glow(power, 10, UiColors::Accent.WithAlpha(0.4f));
    mesh.FillCircle(power, 3.5f, UiColors::Accent);
    mesh.FillCircle(At(rpm, context.Frame->Systems.TorqueNm, _maxTorque), 3.5f, UiColors::Ok);
}

void DynoMiniChart::TickText(const ChartContext& context) {
    if (!context.Ready) return;
    const auto& systems = context.Frame->Systems;
    _power->SetValue(context.Running ? systems.PowerKw / Physics::KwPerPs : 0, 0, true);
    _torque->SetValue(context.Running ? systems.TorqueNm : 0, 0, true);
}

Text DynoMiniChart::PeakText() const {
    return "峰值 " + Whole(_dyno.PeakPs) + " PS @ " + Rpm(_dyno.PeakPsRpm) + " · " + Whole(_dyno.PeakTorque) + " N·m @ " +
           Rpm(_dyno.PeakTorqueRpm) + " · 轮上约 " + Whole(_dyno.PeakWheelPs) + " PS";
}

}  // namespace Torvane::UI
