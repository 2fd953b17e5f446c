#pragma once

#include "runtime/SimFrame.h"

namespace Torvane {

/// A long race with everything to tell at once, each figure as long as it gets.
inline void FillLongRace(Runtime::SimFrame& frame) {
    Runtime::TrackFrame& track = frame.Track;
    track.Lap = 11;
    track.LapMs = 754300;
    track.BestLapMs = track.LastLapMs = 682415;
    track.LastLapOffs = 1;
    track.Drift = track.Drifting = track.Timing = track.Off = true;
    track.DriftRun = 48250;
    track.DriftBest = 52400;
    track.Slip = 0.63;
    track.OdoM = 123456;
    track.TopKph = 312;
    frame.Drivetrain.SpeedKph = 288;
    frame.Brakes = {.Present = true, .TempC = 1005, .Fade = 0.9};
}

}  // namespace Torvane
