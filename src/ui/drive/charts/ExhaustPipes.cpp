#include "ui/drive/charts/ExhaustPipes.h"

#include "ui/kit/ChartColors.h"
#include "ui/kit/NumberText.h"

namespace Torvane::UI {

void ExhaustPipes::Draw(ChartMesh& mesh, std::span<const Point> points, float width, float bore) {
    mesh.Polyline(points, width, ChartColors::Metal);
    mesh.Polyline(points, bore, ChartColors::Bore);
}

Text ExhaustPipes::Temperature(double celsius) {
    static TextCache texts([](std::int64_t degrees) { return Text(std::to_string(degrees) + "°C"); }, 4096);
    return texts.Get(NumberText::Round(celsius));
}

}  // namespace Torvane::UI
