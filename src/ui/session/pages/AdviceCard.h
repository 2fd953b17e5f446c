#pragma once

#include <array>

#include "ui/kit/Ui.h"
#include "ui/session/DriveController.h"
#include "ui/session/SpeedAdvisor.h"

namespace Torvane::UI {

/// Says what to change when the car gains little speed.
class AdviceCard : public Element {
public:
    explicit AdviceCard(DriveController& controller);

    void Tick(float seconds);

private:
    struct Item {
        Element* Box;
        Label* Title;
        Label* Detail;
    };

    DriveController& _drive;
    SpeedAdvisor _advisor;
    Label* _meta;
    Label* _empty;
    std::array<Item, 4> _items;
    float _timer = 0;
    /// The engine has been seen running.
    bool _driven = false;
};

}  // namespace Torvane::UI
