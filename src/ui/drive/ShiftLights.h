#pragma once

#include <array>

#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// Lamps that light up one after another on the way to the redline.
class ShiftLights : public Element {
public:
    static constexpr int Count = 12;

    ShiftLights();
    void SetRpm(double rpm, double redline);

    static bool IsLit(int index, double rpm, double redline) { return rpm / redline > 0.45 + 0.045 * index; }

private:
    std::array<Element*, Count> _lamps;
};

}  // namespace Torvane::UI
