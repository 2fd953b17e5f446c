#pragma once

#include <limits>

#include "runtime/SimFrame.h"
#include "ui/kit/NumberLabel.h"

namespace Torvane::UI {

/// The times of this lap and the best ones, or how far one has come on the endless road; and the points of a drift.
class LapClock : public Element {
public:
    LapClock();

    void Reset(bool endless);
    void ShowLap(const Runtime::TrackFrame& track, bool endless);
    /// Seconds behind the ghost; NaN hides it.
    void ShowGap(double seconds);

private:
    void ShowTime(double seconds);
    void ShowDrift(const Runtime::TrackFrame& track);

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
};

}  // namespace Torvane::UI
