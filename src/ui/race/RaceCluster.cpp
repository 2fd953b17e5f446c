#include "ui/race/RaceCluster.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/Rounding.h"
#include "ui/kit/NumberText.h"
#include "ui/race/NextCorner.h"

namespace Torvane::UI {

namespace {

// Shares of the redline: the first lamp, from lamp to lamp, and where they flash
constexpr double FirstLamp = 0.5, LampStep = 0.05, Flashing = 0.985;
constexpr float BlinkSeconds = 0.16f;
// Of the slide, in degrees: begins and ends to show, and is about to become a spin
constexpr double SlideBegins = 8, SlideEnds = 4, SpinThreatens = 55.56620156177409;
/// Of the grip, m/s²: what a driver can count on, and what there is when the simulation doesn't say.
constexpr double UsableGrip = 0.88, UsualGrip = 7.92;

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
    _status = &Ui::Text({}, "rs-corner__text", Ui::Box("rs-panel rs-corner rs-drag", *this));
    _corner = &Ui::Box("rs-panel rs-corner rs-circuit", *this);
    _cornerName = &Ui::Text("直道", "rs-corner__text", *_corner);
    _cornerDistance = &_corner->Make<NumberLabel>(" m", "rs-corner__num");
    _cornerSpeed = &_corner->Make<NumberLabel>(" km/h", "rs-corner__num", "能过 ");
    _slideAngle = &_corner->Make<NumberLabel>("°", "rs-corner__angle", "漂移角度 ");
}

void RaceCluster::Reset() {
    _sliding = false;
    _corner->RemoveClass("is-sliding");
    _corner->RemoveClass("is-far");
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

void RaceCluster::ShowCorner(const Runtime::TrackLayout& layout, const Runtime::TrackFrame& track) {
    const double angle = std::fabs(track.Slip) * 180 / std::numbers::pi;
    _sliding = angle >= (_sliding ? SlideEnds : SlideBegins);
    _corner->SetClass("is-sliding", _sliding);
    _corner->SetClass("is-far", _sliding && angle > SpinThreatens);
    if (_sliding)
        _slideAngle->SetValue(RoundHalfEven(angle));
    else
        ShowNextCorner(layout, track);
}

void RaceCluster::ShowNextCorner(const Runtime::TrackLayout& layout, const Runtime::TrackFrame& track) {
    const auto corner = NextCorner::Find(layout, track.S);
    _cornerName->SetText(corner ? corner->Name : Text("直道"));
    if (corner && corner->DistanceM > 0)
        _cornerDistance->SetValue(RoundHalfEven(corner->DistanceM / 10) * 10);
    else
        _cornerDistance->SetDash();
    if (!corner) {
        _cornerSpeed->SetDash();
        return;
    }
    const double grip = track.GripMs2 > 0 ? UsableGrip * track.GripMs2 : UsualGrip;
    _cornerSpeed->SetValue(RoundHalfEven(std::sqrt(grip / corner->PeakCurvature) * 3.6 / 5) * 5);
}

}  // namespace Torvane::UI
