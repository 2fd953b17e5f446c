#pragma once

#include <array>
#include <memory>
#include <vector>

#include "ui/drive/charts/SectionDrawing.h"

namespace Torvane::UI {

/// A cut through the running engine at its real crank angle, and the stroke of each part that it shows.
class SectionChart : public ChartTile {
public:
    SectionChart();

    void TickText(const ChartContext& context) override;

protected:
    float DesiredHeight(float width) const override;
    void OnEngine() override;
    void DrawStatic(ChartMesh& mesh, const Rect& area) override;
    void DrawDynamic(ChartMesh& mesh, const Rect& area, const ChartContext& context) override;

private:
    static constexpr int Strokes = 4;

    /// The name of a cylinder or rotor with each stroke. All lie at the same place, one can be seen.
    struct Caption {
        std::array<Text, Strokes> Texts;
        std::array<Label*, Strokes> Labels{};
        int Stroke = 0;

        void Show(int stroke);
    };

    bool CanDraw() const { return Engine()->Spec && !_captions.empty(); }
    void Place(Caption& caption, Point at);
    /// Says in words what is drawn, so both change together.
    void ShowStrokes(const ChartContext& context);
    void DrawFault(ChartMesh& mesh, const Rect& area, const ChartContext& context) const;

    std::unique_ptr<SectionDrawing> _drawing;
    /// The captions in the order of the drawing's units.
    std::vector<Caption> _captions;
    std::array<Element*, Strokes> _chips;
    Label* _fault;
};

}  // namespace Torvane::UI
