#include "ui/session/RaceInputs.h"

#include <algorithm>
#include <cmath>

#include "base/Rounding.h"
#include "ui/session/DriveController.h"

namespace Torvane::UI {

double RaceInputs::Steer() const { return std::clamp(Buttons.Steer + Keys.Steer, -1.0, 1.0); }

void RaceInputs::HoldBrake(bool wanted) {
    if (wanted == _holdsBrake) return;
    _holdsBrake = wanted;
    _controller.SetBrake(wanted);
}

void RaceInputs::MoveThrottle(double target, double dt) {
    // Percent a second
    constexpr double OpeningRate = 400, ClosingRate = 800;
    _throttle =
        target > _throttle ? std::min(target, _throttle + OpeningRate * dt) : std::max(target, _throttle - ClosingRate * dt);
    const double percent = RoundHalfEven(_throttle);
    if (std::fabs(_controller.Throttle() - percent) > 0.5) _controller.WriteThrottle(percent);
}

void RaceInputs::CloseThrottle() {
    _throttle = 0;
    if (_controller.Throttle() != 0) _controller.WriteThrottle(0);
}

void RaceInputs::Release() {
    HoldBrake(false);
    Forget();
    CloseThrottle();
}

void RaceInputs::Forget() {
    Buttons = {};
    Keys = {};
    _holdsBrake = false;
}

}  // namespace Torvane::UI
