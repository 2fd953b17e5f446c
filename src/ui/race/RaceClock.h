#pragma once

#include <limits>
#include <optional>

#include "runtime/SimFrame.h"
#include "ui/kit/NumberLabel.h"

namespace Torvane::UI {

/// The times of a race: of this lap and the best ones, of a run down the drag strip, or how far one has come on the endless
/// road; and the points of a drift.
class RaceClock : public Element {
public:
    RaceClock();

    void Reset(bool endless);
    void ShowLap(const Runtime::TrackFrame& track, bool endless);
    /// Seconds behind the ghost; NaN hides it.
    void ShowGap(double seconds);

    // The drag strip: seconds, absent when unknown
    void ShowRun(std::optional<double> time);
    void ShowBestRun(std::optional<double> time);
    Label& Opponent() const { return *_opponent; }

private:
    void BuildDragPanel();
    void BuildLapPanel();
    void ShowTime(double seconds);
    void ShowDrift(const Runtime::TrackFrame& track);

    NumberLabel* _runTime;
    Label* _opponent;
    Label* _bestRun;

    Element* _lap;
    Label* _title;
    NumberLabel* _minutes;
    Label* _tens;
    NumberLabel* _seconds;
    NumberLabel* _odometer;
    NumberLabel* _topSpeed;
    Label* _best;
    NumberLabel* _gap;
    Label* _last;
    Element* _drift;
    NumberLabel* _driftPoints;
    NumberLabel* _driftBest;

    // As last written
    double _bestMs = 0, _lastMs = 0;
    int _lastOffs = 0;
    std::optional<double> _bestRunTime;
};

}  // namespace Torvane::UI
