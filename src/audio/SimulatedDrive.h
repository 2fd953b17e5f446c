#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "audio/EngineSoundEngine.h"
#include "physics/simulation/Simulation.h"
#include "runtime/SimFrame.h"

namespace Torvane::Audio {

/// A private simulation that a sound engine hears as it hears the app's: frames sixty times a second with their events,
/// and a block of sound whenever one is due.
class SimulatedDrive {
public:
    /// Voices the engine of this configuration. The sound engine must outlive the drive.
    SimulatedDrive(EngineSoundEngine& engine, const Physics::JsonValue& config, const Physics::JsonValue& controls,
                   int blockSize);

    /// Called when a block is due, to render it.
    std::function<void()> OnBlock;
    /// May change a frame before it is heard.
    std::function<void(Runtime::SimFrame&)> OnFrame;

    /// {"type": …, arguments}, or a bare text.
    void Command(const Physics::JsonValue& message) { _simulation.Command(message); }
    /// The throttle's opening in percent; its pedal is pressed while it is open.
    void SetThrottle(double throttle);
    /// Moves on by 1/240 s.
    void Step();
    /// Simulated time, s.
    double Time() const { return _time; }
    const Physics::Simulation& Simulation() const { return _simulation; }

private:
    EngineSoundEngine& _engine;
    Physics::Simulation _simulation;
    const double _blockSeconds;
    Runtime::SimFrame _frame;
    std::vector<Physics::SimEvent> _events;
    double _time = 0, _nextFrame = 0, _nextBlock = 0.05;  // s
    std::optional<double> _closeAt;                       // the simulation wants its engine closed, s
    std::int64_t _steps = 0;
};

}  // namespace Torvane::Audio
