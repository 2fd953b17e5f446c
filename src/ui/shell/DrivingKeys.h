#pragma once

namespace Torvane::UI {

class DriveController;

/// Drives the engine by keyboard: Space starts and stops, W revs, S brakes, Q and E shift.
class DrivingKeys {
public:
    void Tick(DriveController& controller);
    /// Something else needs the keyboard, or another scene begins: gives back whatever the keys hold.
    void Release(DriveController& controller);
    /// The controller has let go of everything by itself.
    void Forget() { *this = {}; }

private:
    void SetThrottle(DriveController& controller, bool held);
    void SetBrake(DriveController& controller, bool held);

    bool _start = false, _throttle = false, _brake = false;
};

}  // namespace Torvane::UI
