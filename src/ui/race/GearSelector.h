#pragma once

#include <array>
#include <optional>

#include "base/Event.h"
#include "ui/kit/TouchControlRouter.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

enum class RaceGearMode : std::uint8_t { Drive, Neutral, Manual };

/// Three cells beside the throttle: one slides a finger to drive, neutral or manual gears. With manual gears the outer
/// cells shift.
class GearSelector : public Element, public IDeviceTouchControl {
public:
    GearSelector();

    Event<RaceGearMode> ModeRequested;
    /// +1 or -1
    Event<int> StepRequested;
    /// The user may not know that one has to slide.
    Event<> Tapped;

    /// A tap chooses as well, for a mouse.
    bool TapSelects = false;

    RaceGearMode Mode() const { return _shown.Mode; }
    /// A finger is choosing.
    bool Sliding() const { return _sliding; }
    // From the top: 0 to 2
    const Element& Cell(int index) const { return *_cells[static_cast<std::size_t>(index)].Box; }
    const Text& CellText(int index) const { return _cells[static_cast<std::size_t>(index)].Caption->GetText(); }
    /// Called with every frame; the gear is -1 in reverse and 0 in neutral.
    void Show(RaceGearMode mode, int gear) { Draw({mode, gear, _sliding, _hover}); }

    bool TouchBegan(int finger, Point position) override;
    void TouchMoved(int finger, Point position) override;
    void TouchEnded(int finger, Point position, bool cancelled) override;

private:
    static constexpr int None = -1;
    struct CellParts {
        Element* Box;
        Label* Caption;
    };
    struct State {
        RaceGearMode Mode = RaceGearMode::Drive;
        int Gear = 1;
        bool Sliding = false;
        int Hover = None;
        friend bool operator==(const State&, const State&) = default;
    };

    int CellAt(Point position) const;
    bool Begin(int key, Point position);
    void Move(Point position);
    void End(Point position, bool cancelled);
    void Draw(const State& state);
    void ListenToPointers();

    std::array<CellParts, 3> _cells;
    State _shown;
    /// Who holds it; None when free.
    int _holder = None;
    Point _downPosition;
    bool _sliding = false;
    /// The press has shifted, and does nothing else.
    bool _shifted = false;
    /// The cell under a sliding finger.
    int _hover = None;
};

}  // namespace Torvane::UI
