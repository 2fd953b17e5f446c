#pragma once

#include <array>
#include <functional>
#include <optional>

#include "ui/kit/NumberLabel.h"
#include "ui/kit/ParamRow.h"
#include "ui/kit/PressButton.h"
#include "ui/session/LifetimeRow.h"

namespace Torvane::UI {

class DriveController;
class TuneSession;

/// Wear and fuel as the user wants them, what the vehicle has left, and filling it up again.
class ServiceCard : public Element {
public:
    /// Without a session there are no fuel settings.
    ServiceCard(DriveController& controller, std::function<void(bool)> setLifetime, TuneSession* session);

    /// Called some times a second, while the card can be seen.
    void Refresh();

private:
    void BuildFuelSettings();
    void BuildLevels();
    void BuildButtons();
    void CommitTank(const Text& text);
    void ApplyTank(const Text& text);
    void RefreshFuelSettings();

    DriveController& _controller;
    TuneSession* _session;

    LifetimeRow* _life;
    SwitchRow* _infiniteFuel = nullptr;
    ParamRow* _tank = nullptr;

    Label* _fuelTitle;
    NumberLabel* _fuel;
    NumberLabel* _oil;
    NumberLabel* _battery;
    NumberLabel* _voltage;
    std::array<PressButton*, 4> _services{};

    /// The litres that the tank's row shows; absent when it has to be written again.
    std::optional<double> _shownTank;
    /// Chosen by a drag that goes on.
    std::optional<Text> _pendingTank;
};

}  // namespace Torvane::UI
