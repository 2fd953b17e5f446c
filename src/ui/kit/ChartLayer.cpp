#include "ui/kit/ChartLayer.h"

namespace Torvane::UI {

ChartLayer::ChartLayer(std::string_view className) : Element("chart-layer") {
    Pickable = false;
    Ui::AddClasses(*this, className);
    SetPainter([this](Platform::Painter& painter) {
        ++_repaints;
        Mesh.Draw(painter);
    });
}

}  // namespace Torvane::UI
