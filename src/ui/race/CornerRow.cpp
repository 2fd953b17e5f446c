#include "ui/race/CornerRow.h"

#include <cmath>
#include <numbers>

#include "base/Rounding.h"
#include "ui/drive/RaceView.h"

namespace Torvane::UI {

namespace {

// The slip angles at which a slide is shown, no longer shown, and about to become a spin, in degrees
constexpr double SlideBegins = 8, SlideEnds = 4, SpinThreatens = 55.56620156177409;
/// The share of the grip that a driver can count on, and what that comes to where the simulation doesn't tell the grip, m/s².
constexpr double UsableGrip = 0.88, UsualGrip = 7.92;

}  // namespace

CornerRow::CornerRow() : Element("rs-panel rs-corner rs-circuit") {
    _name = &Ui::Text("直道", "rs-corner__text", *this);
    _distance = &Make<NumberLabel>(" m", "rs-corner__num");
    _speed = &Make<NumberLabel>(" km/h", "rs-corner__num", "能过 ");
    _slideAngle = &Make<NumberLabel>("°", "rs-corner__angle", "漂移角度 ");
}

void CornerRow::Reset() {
    _sliding = false;
    RemoveClass("is-sliding");
    RemoveClass("is-far");
}

void CornerRow::Show(const Runtime::TrackLayout& layout, const Runtime::TrackFrame& track) {
    const double angle = std::fabs(track.Slip) * 180 / std::numbers::pi;
    _sliding = angle >= (_sliding ? SlideEnds : SlideBegins);
    SetClass("is-sliding", _sliding);
    SetClass("is-far", _sliding && angle > SpinThreatens);
    if (_sliding)
        _slideAngle->SetValue(RoundHalfEven(angle));
    else
        ShowNextCorner(layout, track);
}

void CornerRow::ShowNextCorner(const Runtime::TrackLayout& layout, const Runtime::TrackFrame& track) {
    const auto corner = RaceView::NextCorner(layout, track.S);
    _name->SetText(corner ? corner->Name : Text("直道"));
    if (corner && corner->DistanceM > 0)
        _distance->SetValue(RoundHalfEven(corner->DistanceM / 10) * 10);
    else
        _distance->SetDash();
    if (!corner) {
        _speed->SetDash();
        return;
    }
    const double grip = track.GripMs2 > 0 ? UsableGrip * track.GripMs2 : UsualGrip;
    _speed->SetValue(RoundHalfEven(std::sqrt(grip / corner->PeakCurvature) * 3.6 / 5) * 5);
}

}  // namespace Torvane::UI
