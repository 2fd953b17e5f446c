#pragma once

namespace Torvane::UI {

class DriveController;
class RaceScreen;

/// Drives the engine by keyboard: Space starts and stops, W revs, S brakes, Q and E shift.
class DrivingKeys {
public:
    void Tick(DriveController& controller);
    /// In a race the same keys drive, and others steer, rescue and leave.
    void TickRace(DriveController& controller, RaceScreen& race);
    /// Something else needs the keyboard, or another scene begins: gives back whatever the keys hold.
    void Release(DriveController& controller);
    /// The controller has let go of everything by itself.
    void Forget() { *this = {}; }

private:
    void TickStart(DriveController& controller);
    void SetThrottle(DriveController& controller, bool held);
    void SetBrake(DriveController& controller, bool held);

    bool _start = false, _throttle = false, _brake = false, _racing = false;
};

}  // namespace Torvane::UI
