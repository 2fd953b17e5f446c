#pragma once

#include <limits>

#include "ui/kit/PressButton.h"
#include "ui/session/DriveController.h"

namespace Torvane::UI {

/// Starts the engine while it is held, and stops it with a click.
class StartButton : public HoldButton {
public:
    /// How far a thumb may slip.
    static constexpr float ThumbSlip = 26;

    /// A press that slips further than this, in points, lets go of the starter.
    explicit StartButton(DriveController& controller, std::string_view extraClasses = {},
                         float slipDistance = std::numeric_limits<float>::infinity());

    /// Called with every frame, so that the button fills smoothly.
    void Refresh();
    /// How much of the time for which the starter has to turn is over, from 0 to 1.
    static double CrankProgress(const DriveController& controller);

private:
    /// Decided when it begins: an engine that comes to life under the finger isn't stopped by letting go.
    enum class Press : std::uint8_t { Nothing, Starts, Stops };

    void Begin();
    void LetGo();

    DriveController& _controller;
    Press _press = Press::Nothing;
};

}  // namespace Torvane::UI
