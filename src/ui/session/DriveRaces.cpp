#include <algorithm>
#include <cmath>
#include <utility>

#include "base/Rounding.h"
#include "physics/values/JsMath.h"
#include "ui/session/DriveController.h"

// Driving on the circuit and on the drag strip.
namespace Torvane::UI {

using Runtime::SimFrame;
using Runtime::TrackFrame;

namespace {

constexpr double StandingKph = 1.5;
/// The slowest that the simulation lets a car change its direction at.
constexpr double DirectionKph = 3;
/// An automatic car that is braked at a standstill for so long goes into reverse.
constexpr double ReverseAfterS = 0.3;
/// So long the simulation is given to confirm a direction.
constexpr double ConfirmWithinS = 1;

// Percent a second
constexpr double OpeningRate = 400, ClosingRate = 800;

}  // namespace

// Scenes

void DriveController::SetScene(DriveScene scene) {
    if (scene == _scene) return;
    if (_scene != DriveScene::Engine) {
        if (_scene == DriveScene::Drag) EndDragRace();
        DragRunOff = false;
        ReleaseRaceInputs();
        Bridge.LeaveTrack();
        Bridge.SetLevelGround(false);
    }
    if (scene != DriveScene::Engine) {
        SetThrottleHold(false);
        ReleaseRaceInputs();
    }
    if (scene == DriveScene::Circuit) Bridge.EnterTrack(*_circuit);
    if (scene == DriveScene::Drag) {
        Bridge.SetLevelGround(true);
        LineUp();
    }
    _scene = scene;
    SceneChanged(scene);
}

void DriveController::SelectCircuit(const Runtime::TrackLayout& layout) {
    if (&layout == _circuit) return;
    if (_scene == DriveScene::Circuit) SetScene(DriveScene::Engine);
    _circuit = &layout;
}

void DriveController::ReleaseRaceInputs() {
    _raceGas = _raceBrake = _keyGas = _keyBrake = _raceHandbrake = _keyHandbrake = false;
    _padSteer = _keySteer = 0;
    _reverseWanted = _assistBraking = _dragStopping = _simulationThrottle = false;
    _standingBraked = _awaitingReverse = _raceThrottle = 0;
    Bridge.SetTrackHandbrake(false);
    HoldRaceBrake(false);
    if (_throttle != 0) WriteThrottle(0);
}

void DriveController::LineUp() {
    _gasIsOld = _raceGas || _keyGas;
    _raceThrottle = 0;
    if (_throttle != 0) WriteThrottle(0);
    const SimFrame* frame = Frame();
    if (frame && frame->Drivetrain.SpeedKph > 0) Bridge.ResetDrivetrain(0);
}

void DriveController::HoldRaceBrake(bool wanted) {
    if (wanted == _raceHoldsBrake) return;
    _raceHoldsBrake = wanted;
    SetBrake(wanted);
}

void DriveController::SlewRaceThrottle(double target, double dt) {
    _raceThrottle = target > _raceThrottle ? std::min(target, _raceThrottle + OpeningRate * dt)
                                           : std::max(target, _raceThrottle - ClosingRate * dt);
    const double percent = RoundHalfEven(_raceThrottle);
    if (std::fabs(_throttle - percent) > 0.5) WriteThrottle(percent);
}

// Circuits

void DriveController::TickCircuit(const SimFrame& frame, double dt) {
    const TrackFrame& track = frame.Track;
    const double speed = frame.Drivetrain.SpeedKph;
    const bool gas = _raceGas || _keyGas, brake = _raceBrake || _keyBrake;
    UpdateDirection(track.Reverse, speed, gas, brake, dt);

    bool drive = gas, stop = brake;
    // Backwards the pedals of an automatic car change places.
    if (Automatic() && track.Reverse) std::swap(drive, stop);
    double target = drive && ThrottleActive() ? 100 : 0;
    if (track.Reverse == _reverseWanted) {
        _awaitingReverse = 0;
    } else if ((_awaitingReverse += dt) <= ConfirmWithinS) {
        stop = true;
        target = 0;
    } else {
        _reverseWanted = track.Reverse;
    }

    _assistBraking = false;
    if (BrakeAssist && !track.Reverse && !_reverseWanted && !DriftMode() && IsOn() && track.LimitKph > 0) {
        _assistBraking = !stop && speed > track.LimitKph + AssistBrakeKph;
        target = std::min(target, std::clamp((track.LimitKph - speed) / AssistEaseKph, 0.0, 1.0) * 100);
    }

    HoldRaceBrake(stop || _assistBraking);
    SlewRaceThrottle(target, dt);
    Bridge.SteerTrack(std::clamp(_padSteer + _keySteer, -1.0, 1.0));
    Bridge.SetTrackHandbrake(!track.Reverse && DriftMode() && (_raceHandbrake || _keyHandbrake));
}

void DriveController::UpdateDirection(bool reverse, double speed, bool gas, bool brake, double dt) {
    if (!Automatic()) {
        // By the gear buttons only.
        _reverseWanted = reverse;
        _standingBraked = 0;
        return;
    }
    const bool standing = speed < StandingKph;
    if (_reverseWanted) {
        _standingBraked = 0;
        if (!standing || !gas || brake) return;
        _reverseWanted = false;
        _awaitingReverse = 0;
        Bridge.SetTrackReverse(false);
        return;
    }
    _standingBraked = standing && brake && !gas && IsOn() ? _standingBraked + dt : 0;
    if (_standingBraked < ReverseAfterS) return;
    _reverseWanted = true;
    _standingBraked = _awaitingReverse = 0;
    SelectReverse();
}

void DriveController::SelectReverse() {
    if (Gear() != 1) SelectGear(1);
    Bridge.SetTrackReverse(true);
}

void DriveController::RaceShift(int delta) {
    const SimFrame* frame = Frame();
    if (_scene != DriveScene::Circuit || !frame || !frame->Track.Present || Automatic()) {
        Shift(delta);
        return;
    }
    const bool slow = frame->Drivetrain.SpeedKph <= DirectionKph;
    if (frame->Track.Reverse) {
        if (delta < 0) return;
        if (slow) {
            Bridge.SetTrackReverse(false);
            SelectGear(0);
        } else {
            Notice("车停稳了才能换前进挡");
        }
    } else if (delta > 0 || Gear() > 0) {
        Shift(delta);
    } else if (slow) {
        SelectReverse();
    } else {
        Notice("车停稳了才能挂倒挡");
    }
}

bool DriveController::Reversing() const {
    const SimFrame* frame = Frame();
    return frame && frame->Track.Present && frame->Track.Reverse;
}

bool DriveController::RescueRestarts() const {
    const SimFrame* frame = Frame();
    return frame && frame->Track.Present && !frame->Track.Off && frame->Drivetrain.SpeedKph < 1 &&
           std::fabs(frame->Track.Offset) <= Runtime::TrackLayout::HalfWidthM;
}

void DriveController::RescueTrack() {
    if (_scene != DriveScene::Circuit) return;
    _reverseWanted = false;
    if (RescueRestarts())
        Bridge.RestartTrack(false);
    else
        Bridge.RescueTrack();
}

void DriveController::RestartTrack() {
    if (_scene != DriveScene::Circuit) return;
    SetThrottleHold(false);
    _reverseWanted = false;
    Bridge.RestartTrack(false);
}

// Drag races

void DriveController::TickDrag(const SimFrame& frame, double dt) {
    const bool finished = frame.DragRace.Active && frame.DragRace.StageKind == Runtime::DragRaceStage::Finished;
    _dragStopping = finished || DragRunOff;
    HoldRaceBrake(_raceBrake || _keyBrake || _dragStopping);
    const bool gas = _raceGas || _keyGas;
    _gasIsOld = _gasIsOld && gas;
    if (SimulationDrivesThrottle()) {
        _simulationThrottle = true;
        return;
    }
    if (std::exchange(_simulationThrottle, false)) _raceThrottle = 0;
    SlewRaceThrottle(gas && !_gasIsOld && !_dragStopping && ThrottleActive() ? 100 : 0, dt);
}

bool DriveController::DragRaceActive() const { return Frame() && Frame()->DragRace.Active; }

bool DriveController::DragRaceFinished() const {
    return DragRaceActive() && Frame()->HasState && Frame()->DragRace.StageKind == Runtime::DragRaceStage::Finished;
}

void DriveController::ToggleDragRace() {
    if (DragRaceActive())
        EndDragRace();
    else
        RestartDragRace();
}

void DriveController::RestartDragRace() {
    EndDragRace();
    SetScene(DriveScene::Drag);
    LineUp();
    Bridge.StartDragRace();
}

void DriveController::EndDragRace() {
    if (DragRaceActive()) Bridge.CancelDragRace();
}

}  // namespace Torvane::UI
