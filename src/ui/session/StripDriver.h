#pragma once

namespace Torvane::UI {

class DriveController;
class RaceInputs;

/// Drives on the drag strip while that scene lasts. At the start the simulation may work the throttle, and behind the finish
/// the car is braked.
class StripDriver {
public:
    /// Both must outlive the driver.
    StripDriver(DriveController& controller, RaceInputs& inputs) : _controller(controller), _inputs(inputs) {}

    /// The car stands at the start with a closed throttle.
    void LineUp();
    /// Once a displayed frame, with its seconds.
    void Tick(double dt);
    bool Stopping() const { return _stopping; }

private:
    DriveController& _controller;
    RaceInputs& _inputs;
    bool _stopping = false;
    /// The gas has been held since before the car lined up, and drives only after it was let go.
    bool _gasIsOld = false;
    /// The simulation drove the throttle in the last frame.
    bool _simulationThrottle = false;
};

}  // namespace Torvane::UI
