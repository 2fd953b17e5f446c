#pragma once

namespace Torvane::UI {

class DriveController;

/// What the driver of a race holds, by the buttons on the screen and by keys, and how it reaches the car: the throttle moves
/// at the speed of a foot, and the race holds one brake of its own.
class RaceInputs {
public:
    explicit RaceInputs(DriveController& controller) : _controller(controller) {}

    struct {
        bool Gas = false, Brake = false, Handbrake = false;
        /// -1 to 1, positive to the left
        double Steer = 0;
    } Buttons, Keys;

    bool Gas() const { return Buttons.Gas || Keys.Gas; }
    bool Brake() const { return Buttons.Brake || Keys.Brake; }
    bool Handbrake() const { return Buttons.Handbrake || Keys.Handbrake; }
    double Steer() const;

    void HoldBrake(bool wanted);
    /// Moves the throttle towards this percentage, for the seconds since the last time.
    void MoveThrottle(double target, double dt);
    /// Closes the throttle at once; it moves on from there.
    void CloseThrottle();
    /// The simulation had the throttle, and leaves it closed.
    void TakeThrottleBack() { _throttle = 0; }

    /// Lets go of everything, and the car follows.
    void Release();
    /// Takes nothing for held any more. Whoever calls it releases the brake itself.
    void Forget();

private:
    DriveController& _controller;
    bool _holdsBrake = false;
    double _throttle = 0;  ///< percent, before rounding
};

}  // namespace Torvane::UI
