#pragma once

#include "ui/drive/StartButton.h"
#include "ui/drive/ThrottlePad.h"

namespace Torvane::UI {

/// Everything one needs to drive with two thumbs, at the lower edge of a phone. It folds down to its head line.
class MobileConsole : public Element {
public:
    explicit MobileConsole(DriveController& controller);

    Event<bool> CollapsedChanged;
    bool Collapsed() const { return _collapsed; }
    /// Remembered between runs.
    void SetCollapsed(bool collapsed);

    /// Called with every frame in which the console can be seen.
    void Tick(float dt);
    /// Lets go of everything that is held.
    void ReleaseAll();

private:
    void BuildHead();
    void BuildBody();
    void BuildActions();
    void Refresh();
    void RefreshStatus();
    /// Numbers that are not finite are left out.
    void ShowStatus(const Text& prefix, double a, const Text& middle, double b, const Text& suffix);

    DriveController& _controller;
    Label* _gear;
    Label* _statusPrefix;
    NumberLabel* _statusA;
    Label* _statusMiddle;
    NumberLabel* _statusB;
    Label* _statusSuffix;
    PressButton* _toggle;
    Element* _body;
    PressButton* _down;
    ThrottlePad* _pad;
    PressButton* _up;
    Element* _actions;
    StartButton* _power;
    PressButton* _brake;
    PressButton* _hold;
    PressButton* _automatic;
    TouchControlRouter _touches{*this};
    bool _collapsed = false;
    /// The time since the last refresh, in seconds.
    float _timer = 0;
};

}  // namespace Torvane::UI
