#pragma once

#include <array>
#include <span>

#include "ui/drive/charts/ChartTile.h"
#include "ui/kit/NumberLabel.h"

namespace Torvane::UI {

class DynoCurveCache;

/// The predicted power and torque of the tune at full throttle, and where the engine is on them now.
class DynoMiniChart : public ChartTile {
public:
    explicit DynoMiniChart(DynoCurveCache& dyno);

    void TickText(const ChartContext& context) override;

protected:
    float DesiredHeight(float width) const override;
    void DrawStatic(ChartMesh& mesh, const Rect& area) override;
    void DrawDynamic(ChartMesh& mesh, const Rect& area, const ChartContext& context) override;

private:
    std::size_t PointCount() const;
    /// The place in the plot of a value, by the tops of the scales.
    Point At(double rpm, double value, double top) const;
    void DrawCurve(ChartMesh& mesh, std::span<const double> values, double top, float width, const Color& color);
    Text PeakText() const;

    DynoCurveCache& _dyno;
    int _drawnVersion = -1;
    Rect _plot;
    double _maxPs = 1, _maxTorque = 1;  ///< PS, N·m
    std::array<Point, 64> _line;
    NumberLabel* _power;
    NumberLabel* _torque;
    Label* _peak;
};

}  // namespace Torvane::UI
