#pragma once

#include <array>

#include "ui/drive/charts/ChartTile.h"
#include "ui/kit/ChartPaths.h"

namespace Torvane::UI {

/// The exhaust behind the header as two pipes from left to right, with its turbochargers, mufflers and valves. The gas flows
/// through them, and what ignites in the pipes runs down them and flames at their ends.
class TailFlowChart : public ChartTile {
public:
    TailFlowChart();

    void TickText(const ChartContext& context) override;

protected:
    float DesiredHeight(float width) const override;
    void DrawStatic(ChartMesh& mesh, const Rect& area) override;
    void DrawDynamic(ChartMesh& mesh, const Rect& area, const ChartContext& context) override;

private:
    struct Layout;
    static const Layout Layouts[];

    /// The place that lies at these shares of the drawing's width and height.
    Point At(float x, float y) const;
    float PipeEnd() const;
    void DrawParts(ChartMesh& mesh);
    void PlaceTurbos(ChartMesh& mesh);
    void DrawTurbos(ChartMesh& mesh, const ChartContext& context, const Color& color) const;
    void DrawValves(ChartMesh& mesh, const ChartContext& context, const Color& color) const;
    void DrawWaves(ChartMesh& mesh, const ChartContext& context) const;
    void DrawWave(ChartMesh& mesh, int pipe, float front, float energy) const;
    void DrawFlames(ChartMesh& mesh, const ChartContext& context) const;

    /// The upper pipe and the lower one.
    ChartPaths _pipes;
    const Layout* _layout;
    float _width = 0, _height = 0, _pipeWidth = 5;
    /// The pipe's length in percent, as it was drawn; -1 before the first moment.
    double _pipeLength = -1;
    std::array<Point, 4> _turbos;
    std::size_t _turboCount = 0;
    float _turboRadius = 7;
    Label* _temperature;
    Label* _afterfire;
};

}  // namespace Torvane::UI
