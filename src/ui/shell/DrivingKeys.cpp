#include "ui/shell/DrivingKeys.h"

#include <utility>

#include "platform/input/Input.h"
#include "ui/race/RaceScreen.h"

namespace Torvane::UI {

using Platform::Input;
using Platform::Key;

namespace {

bool EitherWentDown(Key a, Key b) { return Input::Current().WentDown(a) || Input::Current().WentDown(b); }
bool EitherWentUp(Key a, Key b) { return Input::Current().WentUp(a) || Input::Current().WentUp(b); }
bool EitherIsHeld(Key a, Key b) { return Input::Current().IsHeld(a) || Input::Current().IsHeld(b); }

}  // namespace

void DrivingKeys::TickStart(DriveController& controller) {
    const Input& input = Input::Current();
    // With Ctrl, which may be up again in the same frame, it switches the input method.
    const bool control = EitherIsHeld(Key::LeftControl, Key::RightControl) || EitherWentUp(Key::LeftControl, Key::RightControl);
    if (input.WentDown(Key::Space) && !control) {
        if (controller.IsOff()) {
            _start = true;
            controller.BeginStart();
        } else if (controller.IsOn()) {
            controller.Stop();
        }
    }
    if (input.WentUp(Key::Space) && _start) {
        _start = false;
        controller.ReleaseStart();
    }
}

void DrivingKeys::Tick(DriveController& controller) {
    const Input& input = Input::Current();
    TickStart(controller);
    if (EitherWentDown(Key::W, Key::Up)) SetThrottle(controller, true);
    if (EitherWentUp(Key::W, Key::Up) && !EitherIsHeld(Key::W, Key::Up)) SetThrottle(controller, false);
    if (EitherWentDown(Key::S, Key::Down)) SetBrake(controller, true);
    if (EitherWentUp(Key::S, Key::Down) && !EitherIsHeld(Key::S, Key::Down)) SetBrake(controller, false);
    if (input.WentDown(Key::Q)) controller.Shift(-1);
    if (input.WentDown(Key::E)) controller.Shift(1);
}

void DrivingKeys::TickRace(DriveController& controller, RaceScreen& race) {
    const Input& input = Input::Current();
    _racing = true;
    TickStart(controller);
    controller.SetRaceKeys(EitherIsHeld(Key::W, Key::Up), EitherIsHeld(Key::S, Key::Down));
    controller.SetKeySteer(static_cast<int>(EitherIsHeld(Key::A, Key::Left)) -
                           static_cast<int>(EitherIsHeld(Key::D, Key::Right)));
    controller.SetKeyHandbrake(input.IsHeld(Key::X) || EitherIsHeld(Key::LeftShift, Key::RightShift));
    if (input.WentDown(Key::Q)) controller.RaceShift(-1);
    if (input.WentDown(Key::E)) controller.RaceShift(1);
    if (race.IsDragStrip()) {
        if (EitherWentDown(Key::Return, Key::KeypadEnter)) race.PressGo();
    } else {
        if (input.WentDown(Key::R)) race.Rescue();
        if (input.WentDown(Key::B)) race.ToggleAssist();
        if (input.WentDown(Key::F)) race.ToggleDrift();
    }
    // Last, because the race is over then.
    if (input.WentDown(Key::Escape)) controller.SetScene(DriveScene::Engine);
}

void DrivingKeys::Release(DriveController& controller) {
    if (std::exchange(_racing, false)) {
        controller.SetRaceKeys(false, false);
        controller.SetKeySteer(0);
        controller.SetKeyHandbrake(false);
    }
    if (_start) {
        _start = false;
        controller.ReleaseStart();
    }
    SetThrottle(controller, false);
    SetBrake(controller, false);
}

void DrivingKeys::SetThrottle(DriveController& controller, bool held) {
    if (_throttle == held) return;
    _throttle = held;
    controller.SetKeyThrottle(held);
}

void DrivingKeys::SetBrake(DriveController& controller, bool held) {
    if (_brake == held) return;
    _brake = held;
    controller.SetBrake(held);
}

}  // namespace Torvane::UI
