#include "ui/drive/ShiftLights.h"

namespace Torvane::UI {

namespace {

constexpr int FirstRed = 9;

}  // namespace

ShiftLights::ShiftLights() : Element("shift-lights") {
    Pickable = false;
    for (int i = 0; i < Count; ++i) {
        _lamps[i] = &Ui::Layer(i < FirstRed ? "shift-lights__lamp is-green" : "shift-lights__lamp is-red", *this);
    }
}

void ShiftLights::SetRpm(double rpm, double redline) {
    for (int i = 0; i < Count; ++i) _lamps[i]->SetClass("is-lit", IsLit(i, rpm, redline));
}

}  // namespace Torvane::UI
