#pragma once

#include <optional>

#include "ui/kit/NumberLabel.h"

namespace Torvane::UI {

/// The times of a run down the drag strip, in seconds; absent ones are not known.
class RunClock : public Element {
public:
    RunClock();

    void ShowRun(std::optional<double> time);
    void ShowBest(std::optional<double> time);
    /// Shows the opponent's time, or whose car it drives.
    void ShowOpponent(const Text& text) { _opponent->SetText(text); }

private:
    NumberLabel* _time;
    Label* _opponent;
    Label* _best;
    /// The best time as it was last written
    std::optional<double> _bestTime;
};

}  // namespace Torvane::UI
