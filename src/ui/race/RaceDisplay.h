#pragma once

#include "runtime/SimFrame.h"
#include "ui/session/RaceBodies.h"
#include "visuals/track/TrackView.h"

namespace Torvane::UI {

/// What is shown of a race beyond what all races have: there is a display for circuits and one for the drag strip.
class RaceDisplay {
public:
    virtual ~RaceDisplay() = default;

    /// Shows its world in the view, with the vehicle where it starts.
    virtual void Open(Visuals::TrackView& view, TrackVehicleKind body) = 0;
    /// Called with every frame of a race.
    virtual void Refresh(const Runtime::SimFrame& frame, float seconds) = 0;
};

}  // namespace Torvane::UI
