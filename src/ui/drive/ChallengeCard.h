#pragma once

#include <array>
#include <optional>
#include <vector>

#include "physics/simulation/VehicleModel.h"
#include "runtime/SimFrame.h"
#include "tuning/model/TuneState.h"
#include "ui/kit/NumberLabel.h"
#include "ui/kit/PressButton.h"

namespace Torvane::UI {

class DriveController;

/// What was reached since the last reset, the drag race against another car, and the game of finding a hidden fault.
class ChallengeCard : public Element {
public:
    explicit ChallengeCard(DriveController& controller);

    /// The length of the drag strip.
    static constexpr double TrackMeters = Physics::DragRaceM;

    /// Called some times a second, while the card can be seen.
    void Refresh();

private:
    struct Choice {
        Text Id;
        PressButton* Button;
    };
    /// What the texts of a finished race were made of.
    struct Finish {
        std::optional<double> Time, Reaction, AiTime;
        bool Won = false;
        friend bool operator==(const Finish&, const Finish&) = default;
    };
    /// What the texts of the fault game were made of.
    struct Game {
        bool Active = false, Solved = false;
        double Attempts = 0;
        std::optional<Text> Fault;
        friend bool operator==(const Game&, const Game&) = default;
    };

    void BuildRecords();
    void BuildDragRace();
    void BuildFaultGame();
    void RefreshRecords(const Runtime::SimFrame& frame);
    void RefreshDragRace(const Runtime::SimFrame& frame);
    void RefreshFaultGame();
    Text DragStatus(const Runtime::SimFrame& frame);
    const Text& FinishText(const Finish& finish);

    DriveController& _controller;
    std::array<NumberLabel*, 3> _times;
    NumberLabel* _topSpeed;
    NumberLabel* _peakPower;
    NumberLabel* _highLoad;

    Label* _dragStatus;
    PressButton* _dragEnd;
    PressButton* _dragButton;
    std::optional<Finish> _finish;
    Text _finishText;

    Label* _faultStatus;
    PressButton* _faultButton;
    Element* _faultOptions;
    std::vector<Choice> _faultChoices;
    std::optional<Game> _game;
};

}  // namespace Torvane::UI
