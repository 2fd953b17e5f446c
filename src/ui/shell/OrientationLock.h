#pragma once

namespace Torvane::UI {

/// Keeps a screen that one works with fingers alone on its side during a race. With a mouse it does nothing.
class OrientationLock {
public:
    void Lock();
    void Unlock();
    void Tick(float seconds);

private:
    bool _locked = false;
    bool _enteredPortrait = false;
    /// Turned back to portrait, waiting for the hand to follow.
    bool _portraitHeld = false;
    /// The screen is made to turn for this long; then the user may choose between the two sides.
    float _forcedSeconds = 0;
};

}  // namespace Torvane::UI
