#include "ui/race/RunClock.h"

#include "physics/values/Js.h"

namespace Torvane::UI {

namespace {

constexpr Text NoBestRun = "本次最佳 --";

}  // namespace

RunClock::RunClock() : Element("rs-panel rs-lap rs-drag") {
    Pickable = false;
    Element& row = Ui::Box("rs-lap__row", *this);
    Ui::Text("400 m", "rs-lap__title", row);
    _time = &row.Make<NumberLabel>(" s", "rs-lap__time");
    _opponent = &Ui::Text("AI --", "rs-lap__small", *this);
    _best = &Ui::Text(NoBestRun, "rs-lap__small", *this);
}

void RunClock::ShowRun(std::optional<double> time) {
    if (time)
        _time->SetValue(*time, 2);
    else
        _time->SetDash();
}

void RunClock::ShowBest(std::optional<double> time) {
    if (time == _bestTime) return;
    _bestTime = time;
    _best->SetText(time ? Text("本次最佳 " + Physics::Js::ToFixed(*time, 2) + " s") : NoBestRun);
}

}  // namespace Torvane::UI
