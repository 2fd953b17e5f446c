#pragma once

#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// A vehicle on a map of the race.
class MapDot : public Element {
public:
    explicit MapDot(std::string_view classes = {}) : Element("rs-map__dot") {
        Ui::AddClasses(*this, classes);
        Pickable = false;
    }

    /// Puts its middle there.
    void Place(Point at) { SetTranslate(at.X - Radius, at.Y - Radius); }

private:
    static constexpr float Radius = 4;
};

}  // namespace Torvane::UI
