#pragma once

#include <gtest/gtest.h>

#include <string>

#include "platform/ui/Panel.h"
#include "ui/drive/charts/ChartTile.h"
#include "ui/session/DriveFixture.h"

namespace Torvane::UI {

/// One chart on a surface of its own, shown whatever situation a test sets.
template <class Tile>
struct ChartStand : DriveFixture {
    Platform::Panel Surface;
    Tile& Chart;
    ChartEngine Shown;
    Runtime::SimFrame Frame;
    /// An engine that runs.
    ChartContext Now{.Controller = &Drive, .Frame = &Frame, .Ready = true, .Running = true, .Turning = true, .Dt = 0.03f};

    template <class... Args>
    explicit ChartStand(Args&&... args) : Chart(Surface.Root().Make<Tile>(std::forward<Args>(args)...)) {
        Surface.SetSize(340, 500, 1);
        Surface.Update(0);
        Select("v8");
    }

    void Select(const Text& engine) {
        Model.SelectEngine(engine);
        Shown = ChartEngine::Build(Model);
        Frame.Cylinders.assign(Shown.Entries.size(), {});
        for (Runtime::CylinderFrame& cylinder : Frame.Cylinders) cylinder.Energy = 1;
        Chart.SetEngine(Shown);
        Surface.Update(0);
        Show();
    }
    void Show() {
        Chart.Tick(Now);
        Chart.TickText(Now);
    }
    void Show(double crank) {
        Now.Crank = Frame.DisplayCrankDegrees = Frame.RotaryVisualDegrees = crank;
        Show();
    }

    const ChartMesh& Moving() const { return Mesh(1); }
    const ChartMesh& Still() const { return Mesh(0); }
    /// What is drawn in this colour, whatever its transparency.
    static std::vector<Point> Drawn(const ChartMesh& mesh, Color32 color) {
        std::vector<Point> points;
        for (const Platform::MeshVertex& vertex : mesh.Vertices())
            if (vertex.Tint.R == color.R && vertex.Tint.G == color.G && vertex.Tint.B == color.B)
                points.push_back({vertex.X, vertex.Y});
        return points;
    }
    static Point Middle(const std::vector<Point>& points) {
        Point sum;
        for (const Point point : points) sum = sum + point;
        return sum * (1 / static_cast<float>(points.size()));
    }

    /// The texts that can be seen in it, "|" between two.
    std::string Texts(std::string_view className) const {
        std::string texts;
        Collect(*Surface.Root().Find(className), texts);
        return texts;
    }

private:
    const ChartMesh& Mesh(std::size_t layer) const {
        return static_cast<const ChartLayer&>(*Chart.Find("chart-tile__canvas")->Children()[layer]).Mesh;
    }
    static void Collect(const Element& element, std::string& texts) {
        if (!element.IsDisplayed() || element.Style().Opacity < 0.5f) return;
        if (const auto* label = dynamic_cast<const Label*>(&element); label && !label->GetText().Empty())
            texts += (texts.empty() ? "" : "|") + label->GetText().Str();
        for (const auto& child : element.Children()) Collect(*child, texts);
    }
};

}  // namespace Torvane::UI
