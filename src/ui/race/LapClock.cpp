#include "ui/race/LapClock.h"

#include <algorithm>
#include <cmath>

#include "physics/simulation/Simulation.h"
#include "ui/kit/NumberText.h"

namespace Torvane::UI {

namespace {

constexpr Text NoBestLap = "最佳 --:--.---", NoLastLap = "上圈 --:--.---";
/// A larger gap to the ghost says nothing.
constexpr double LargestGap = 100;

TextCache lapNames([](std::int64_t lap) { return Text("第 " + std::to_string(lap) + " 圈"); }, 100);

std::string LapText(double ms) { return Physics::Simulation::AppTrackLapText(ms).Str(); }

}  // namespace

LapClock::LapClock() : Element("rs-panel rs-lap rs-circuit") {
    Pickable = false;
    Element& clock = Ui::Box("rs-lap__row", *this);
    _title = &Ui::Text(lapNames.Get(1), "rs-lap__title", clock);
    _minutes = &clock.Make<NumberLabel>(std::nullopt, "rs-lap__time");
    Ui::Text(":", "rs-lap__time", clock);
    _tens = &Ui::Text("0", "rs-lap__time", clock);
    _seconds = &clock.Make<NumberLabel>(std::nullopt, "rs-lap__time");
    _odometer = &Make<NumberLabel>(" km", "rs-lap__small rs-endless", "已跑 ");
    _topSpeed = &Make<NumberLabel>(" km/h", "rs-lap__small rs-endless", "最快 ");
    Element& best = Ui::Box("rs-lap__row rs-laps", *this);
    _best = &Ui::Text(NoBestLap, "rs-lap__small", best);
    _gap = &best.Make<NumberLabel>(std::nullopt, "rs-lap__delta");
    _last = &Ui::Text(NoLastLap, "rs-lap__small rs-lap__last rs-laps", *this);
    _drift = &Ui::Box("rs-lap__row rs-drift", *this);
    _driftPoints = &_drift->Make<NumberLabel>(std::nullopt, "rs-drift__points", "漂移 ");
    _driftBest = &_drift->Make<NumberLabel>(std::nullopt, "rs-lap__delta rs-drift__best", "最长 ");
    ShowGap(std::numeric_limits<double>::quiet_NaN());
}

void LapClock::Reset(bool endless) {
    if (endless) _title->SetText("用时");
    _best->SetText(NoBestLap);
    _last->SetText(NoLastLap);
    _bestMs = _lastMs = 0;
    _lastOffs = 0;
    ShowGap(std::numeric_limits<double>::quiet_NaN());
}

void LapClock::ShowLap(const Runtime::TrackFrame& track, bool endless) {
    if (endless) {
        _odometer->SetValue(std::floor(std::max(0.0, track.OdoM) / 10) / 100, 2);
        _topSpeed->SetValue(track.TopKph);
    } else {
        _title->SetText(lapNames.Get(track.Lap + 1));
    }
    ShowTime(track.Timing ? track.LapMs / 1000 : 0);
    if (track.BestLapMs != _bestMs) {
        _bestMs = track.BestLapMs;
        _best->SetText("最佳 " + LapText(_bestMs));
    }
    if (track.LastLapMs != _lastMs || track.LastLapOffs != _lastOffs) {
        _lastMs = track.LastLapMs;
        _lastOffs = track.LastLapOffs;
        _last->SetText("上圈 " + LapText(_lastMs) + (_lastOffs > 0 ? " 无效" : ""));
    }
    SetClass("is-dirty", track.LapOffs > 0);
    if (track.Drift) ShowDrift(track);
}

void LapClock::ShowTime(double seconds) {
    // Cut off, not rounded: nobody is shown a second that isn't over.
    const double minutes = std::trunc(seconds / 60), rest = seconds - 60 * minutes, tens = std::trunc(rest / 10);
    _minutes->SetValue(minutes);
    _tens->SetText(NumberText::Int(static_cast<std::int64_t>(tens)));
    _seconds->SetValue(std::floor((rest - 10 * tens) * 10) / 10, 1);
}

void LapClock::ShowDrift(const Runtime::TrackFrame& track) {
    _driftPoints->SetValue(track.Drifting ? std::floor(track.DriftRun) : track.DriftTotal);
    _driftBest->SetValue(track.DriftBest);
    _drift->SetClass("is-live", track.Drifting);
}

void LapClock::ShowGap(double seconds) {
    const bool known = std::fabs(seconds) < LargestGap;
    Ui::Show(*_gap, known);
    _gap->SetClass("is-ahead", known && seconds < 0);
    if (known) _gap->SetSigned(seconds, 2);
}

}  // namespace Torvane::UI
