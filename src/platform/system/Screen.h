#pragma once

#include <cstdint>

namespace Torvane::Platform {

struct Insets {
    float Left = 0, Top = 0, Right = 0, Bottom = 0;
    friend bool operator==(const Insets&, const Insets&) = default;
};

enum class Orientation : std::uint8_t { Automatic, Portrait, LandscapeLeft };

/// The surface that shows the app: the window, or the whole screen of a phone. All in pixels.
struct Screen {
    static Screen& Current();

    int Width = 0, Height = 0;
    /// Dots per inch; 0 when unknown.
    float Dpi = 0;
    /// What notches, rounded corners and system bars take away.
    Insets Covered;

    /// Pixels per point, where the user asked for a certain one; else 0.
    float ForcedScale = 0;

    // Phones only; a window takes the form that is asked for, once
    bool IsHeldUpright = false;
    Platform::Orientation Orientation = Orientation::Automatic;
    /// The orientations that automatic rotation may turn to.
    bool MayTurnPortrait = true, MayTurnUpsideDown = false, MayTurnLandscapeLeft = true, MayTurnLandscapeRight = true;
};

}  // namespace Torvane::Platform
