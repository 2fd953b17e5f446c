#pragma once

#include <optional>

#include "ui/kit/TouchControlRouter.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// Lets the user look around the car by dragging the picture. A tap, or driving on, brings the view back behind it.
class LookAround : public IDeviceTouchControl {
public:
    // Radians
    float Yaw = 0, Pitch = 0;

    /// Drags of the mouse on the picture count, too, while no finger touches the screen.
    void FollowMouse(Element& picture, const TouchControlRouter& touches);
    /// Puts the view back behind the car, as a race begins.
    void Reset();
    /// A finger or the mouse holds the view.
    bool Held() const { return _holder.has_value(); }
    void Tick(float seconds, double kph);
    /// True once, in the frame in which a user who has never looked around may be told that one can.
    bool HintIsDue(float seconds);
    /// Lets the hint come once more.
    static void ResetHint();

    bool TouchBegan(int finger, Point position) override;
    void TouchMoved(int finger, Point position) override;
    void TouchEnded(int finger, Point position, bool cancelled) override;

private:
    void Turn(Point by);

    std::optional<int> _holder;
    Point _last;
    /// The length of the way since the press, in points.
    float _moved = 0;
    /// Swings back behind the car.
    bool _back = false;
    float _idleSeconds = 0;
    float _hintSeconds = 0;
};

}  // namespace Torvane::UI
