#pragma once

#include <vector>

#include "ui/drive/StartButton.h"
#include "ui/kit/NumberLabel.h"
#include "ui/kit/SwitchToggle.h"
#include "ui/kit/ValueSlider.h"

namespace Torvane::UI {

/// Starter, throttle, brake and gears for the mouse, or for several fingers at once.
class ControlsCard : public Element {
public:
    explicit ControlsCard(DriveController& controller);

    TouchControlRouter& Touches() { return _touches; }
    void ShowKeyboardHint(bool visible) { Ui::Show(*_hint, visible); }

    /// Takes starter, brake and throttle from whoever holds them.
    void ReleaseControls();

    /// Called with every frame.
    void Tick(float dt);
    /// What changes only now and then.
    void Refresh();

private:
    void BuildActions(Element& parent);
    void BuildThrottle(Element& parent);
    void BuildGearbox(Element& parent);
    void BuildRepairs(Element& parent);
    void BuildGearChips(int forwardGears);

    DriveController& _controller;
    StartButton* _start;
    PressButton* _down;
    PressButton* _up;
    PressButton* _brake;
    SwitchToggle* _hold;
    NumberLabel* _throttleValue;
    ValueSlider* _throttle;
    SwitchToggle* _automatic;
    Element* _gearChips;
    /// Neutral and the forward gears.
    std::vector<PressButton*> _gears;
    Element* _repairs;
    PressButton* _repairEngine;
    PressButton* _repairGearbox;
    Label* _hint;
    TouchControlRouter _touches{*this};
};

}  // namespace Torvane::UI
