#include "ui/race/LookAround.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/Angles.h"
#include "ui/kit/UiSettings.h"

namespace Torvane::UI {

namespace {

/// No finger has this number.
constexpr int Mouse = -2;
/// A shorter drag is a tap, in points.
constexpr float TapPoints = 8;
constexpr float TurnPerPoint = 0.009f, RisePerPoint = 0.005f, Lowest = -0.22f, Highest = 1.15f;
// A view that nobody turns any more stays for this long, and for ever while the car hardly moves.
constexpr float HoldSeconds = 1.2f;
constexpr double StandingKph = 12;
constexpr float BackSeconds = 0.28f, AlmostBehind = 0.004f;
constexpr float HintAfterSeconds = 6;

/// Once in a run of the app.
bool hintShown = false;

}  // namespace

void LookAround::FollowMouse(Element& picture, const TouchControlRouter& touches) {
    picture.On(EventType::PointerDown, [this, &picture, &touches](UiEvent& event) {
        if (touches.Active() || event.Button != 0 || !TouchBegan(Mouse, event.Position)) return;
        picture.CapturePointer(event.PointerId, true);
    });
    picture.On(EventType::PointerMove, [this, &picture, &touches](UiEvent& event) {
        if (!touches.Active() && picture.HasPointerCapture(event.PointerId)) TouchMoved(Mouse, event.Position);
    });
    picture.On(EventType::PointerUp, [this, &picture](UiEvent& event) {
        if (!picture.HasPointerCapture(event.PointerId)) return;
        // The press ends first: letting go of the pointer would cancel it.
        TouchEnded(Mouse, event.Position, false);
        picture.ReleasePointer(event.PointerId);
    });
    picture.On(EventType::CaptureLost, [this](UiEvent& event) { TouchEnded(Mouse, event.Position, true); });
}

void LookAround::Reset() {
    Yaw = Pitch = 0;
    _back = false;
    _idleSeconds = 0;
    _hintSeconds = HintAfterSeconds;
}

bool LookAround::TouchBegan(int finger, Point position) {
    if (_holder) return false;
    _holder = finger;
    _last = position;
    _moved = 0;
    return true;
}

void LookAround::TouchMoved(int finger, Point position) {
    if (_holder != finger) return;
    const Point by = position - std::exchange(_last, position);
    _moved += by.Length();
    if (_moved > TapPoints) Turn(by);
}

void LookAround::TouchEnded(int finger, Point /*position*/, bool cancelled) {
    if (_holder != finger) return;
    _holder.reset();
    _idleSeconds = 0;
    if (!cancelled && _moved <= TapPoints) _back = true;
}

void LookAround::Turn(Point by) {
    _back = false;
    _idleSeconds = 0;
    Yaw -= by.X * TurnPerPoint;
    Pitch = std::clamp(Pitch + by.Y * RisePerPoint, Lowest, Highest);
    if (!UiSettings::RaceLookKnown()) UiSettings::SetRaceLookKnown(true);
}

void LookAround::Tick(float seconds, double kph) {
    if (_holder || (Yaw == 0 && Pitch == 0)) return;
    _idleSeconds += seconds;
    if (!_back && (kph <= StandingKph || _idleSeconds <= HoldSeconds)) return;
    // The shorter way round
    const float keep = std::exp(-seconds / BackSeconds);
    Yaw = (Yaw - TwoPi * std::floor((Yaw + Pi) / TwoPi)) * keep;
    Pitch *= keep;
    if (std::fabs(Yaw) < AlmostBehind && std::fabs(Pitch) < AlmostBehind) {
        Yaw = Pitch = 0;
        _back = false;
    }
}

bool LookAround::HintIsDue(float seconds) {
    if (_hintSeconds <= 0 || hintShown || UiSettings::RaceLookKnown()) return false;
    _hintSeconds -= seconds;
    if (_hintSeconds > 0) return false;
    return hintShown = true;
}

void LookAround::ResetHint() { hintShown = false; }

}  // namespace Torvane::UI
