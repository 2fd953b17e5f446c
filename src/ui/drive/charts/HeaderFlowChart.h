#pragma once

#include <array>

#include "ui/drive/charts/ChartTile.h"
#include "ui/kit/ChartPaths.h"

namespace Torvane::UI {

/// The exhaust header as it is built: a runner for everything that fires, from the cylinder head to its collector. Runners
/// flash when their cylinder fires, and the gas flows through them.
class HeaderFlowChart : public ChartTile {
public:
    HeaderFlowChart();

    void TickText(const ChartContext& context) override;

protected:
    float DesiredHeight(float width) const override;
    void OnEngine() override;
    void DrawStatic(ChartMesh& mesh, const Rect& area) override;
    void DrawDynamic(ChartMesh& mesh, const Rect& area, const ChartContext& context) override;

private:
    void DrawRunners(ChartMesh& mesh, std::size_t group, float top, float height);
    void DrawCollector(ChartMesh& mesh, Point center, float right) const;
    std::span<const Point> Collectors() const { return {_collectors.data(), _collectorCount}; }

    /// The pipe of each entry of the engine.
    ChartPaths _runners;
    float _runnerWidth = 3;
    /// The places of the collectors; more groups share the last one.
    std::array<Point, 8> _collectors;
    std::size_t _collectorCount = 0;
    Label* _temperature;
    Label* _layout;
    Label* _length;
};

}  // namespace Torvane::UI
