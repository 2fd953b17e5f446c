#pragma once

namespace Torvane::Runtime {
struct SimFrame;
}

namespace Torvane::UI {

class DriveController;
class RaceInputs;

/// Drives on a circuit while that scene lasts: forwards and backwards, with the brake assistant.
class CircuitDriver {
public:
    /// Both must outlive the driver.
    CircuitDriver(DriveController& controller, RaceInputs& inputs) : _controller(controller), _inputs(inputs) {}

    /// Once a displayed frame, with its seconds.
    void Tick(const Runtime::SimFrame& frame, double dt);
    /// Shifts up or down; also selects the direction of a manual gearbox.
    void Shift(int delta);
    /// Puts the car back on the road, or at the start line when it stands on the road.
    void Rescue();
    void Restart();
    bool AssistBraking() const { return _assistBraking; }

private:
    void UpdateDirection(bool reverse, double speed, double dt);
    void SelectReverse();

    DriveController& _controller;
    RaceInputs& _inputs;
    bool _assistBraking = false;
    bool _reverseWanted = false;
    double _standingBraked = 0;   ///< s
    double _awaitingReverse = 0;  ///< s until the simulation confirms the direction
};

}  // namespace Torvane::UI
