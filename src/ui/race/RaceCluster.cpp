#include "ui/race/RaceCluster.h"

#include <algorithm>
#include <cmath>

#include "ui/kit/NumberText.h"

namespace Torvane::UI {

namespace {

// Shares of the redline: the first lamp, from lamp to lamp, and where they flash
constexpr double FirstLamp = 0.5, LampStep = 0.05, Flashing = 0.985;
constexpr float BlinkSeconds = 0.16f;

}  // namespace

RaceCluster::RaceCluster() : Element("rs-cluster") {
    Pickable = false;
    Element& revs = Ui::Box("rs-revs", *this);
    for (std::size_t i = 0; i < _lamps.size(); i++) {
        _lamps[i] = &Ui::Box("rs-revs__lamp", revs);
        if (i >= 5) _lamps[i]->AddClass(i < 8 ? "rs-revs__lamp--amber" : "rs-revs__lamp--red");
    }
    Element& row = Ui::Box("rs-panel rs-cluster__row", *this);
    _speed = &row.Make<NumberLabel>(std::nullopt, "rs-speed");
    Ui::Text("km/h", "rs-speed__unit", row);
    _gear = &Ui::Text("N", "rs-gear", row);
}

void RaceCluster::ShowGear(int gear) { _gear->SetText(gear < 0 ? Text("R") : gear == 0 ? Text("N") : NumberText::Int(gear)); }

void RaceCluster::ShowRevs(double share, float seconds) {
    const int lit =
        std::clamp(static_cast<int>(std::floor((share - FirstLamp) / LampStep)) + 1, 0, static_cast<int>(_lamps.size()));
    _blink = share >= Flashing && _blink + seconds <= BlinkSeconds ? _blink + seconds : 0;
    const bool dark = _blink > BlinkSeconds / 2;
    for (int i = 0; i < static_cast<int>(_lamps.size()); i++)
        _lamps[static_cast<std::size_t>(i)]->SetClass("is-lit", i < lit && !dark);
}

}  // namespace Torvane::UI
