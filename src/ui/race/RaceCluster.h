#pragma once

#include <array>

#include "runtime/SimFrame.h"
#include "ui/kit/NumberLabel.h"

namespace Torvane::Runtime {
class TrackLayout;
}

namespace Torvane::UI {

/// What a driver reads at a glance: rev lamps, speed and gear, and below them the next corner, the slide, or how the drag
/// race stands.
class RaceCluster : public Element {
public:
    RaceCluster();

    void Reset();
    void ShowSpeed(double kph) { _speed->SetValue(kph); }
    /// -1 is reverse.
    void ShowGear(int gear);
    /// Of the redline; the lamps flash just below it.
    void ShowRevs(double share, float seconds);
    void ShowCorner(const Runtime::TrackLayout& layout, const Runtime::TrackFrame& track);
    void ShowStatus(const Text& text) { _status->SetText(text); }

private:
    void ShowNextCorner(const Runtime::TrackLayout& layout, const Runtime::TrackFrame& track);

    std::array<Element*, 10> _lamps;
    NumberLabel* _speed;
    Label* _gear;
    Label* _status;
    Element* _corner;
    Label* _cornerName;
    NumberLabel* _cornerDistance;
    NumberLabel* _cornerSpeed;
    NumberLabel* _slideAngle;
    bool _sliding = false;
    /// Into the lamps' flashing, in seconds.
    float _blink = 0;
};

}  // namespace Torvane::UI
