#pragma once

#include <memory>

#include "runtime/SimulationBridge.h"
#include "runtime/SimulationHost.h"
#include "tuning/TestTune.h"

namespace Torvane::Runtime {

/// A whole run time on one thread, with a clock of its own.
struct RuntimeFixture {
    std::shared_ptr<ManualClock> Clock = std::make_shared<ManualClock>(1000);
    SimulationHost Host{Clock, {.UseThread = false}};
    Tuning::TuningModel Model = Tuning::DefaultTune();
    SimulationBridge Bridge{Model, Host};

    /// Displayed frames of 1/60 s.
    void Run(double seconds) {
        for (double t = 0; t < seconds; t += 1.0 / 60) {
            Clock->Advance(1000.0 / 60);
            Host.RunOnce();
            Bridge.Update();
        }
    }
    template <class Condition>
    bool RunUntil(double seconds, Condition&& condition) {
        for (double t = 0; t < seconds && !condition(); t += 1.0 / 60) Run(1.0 / 120);
        return condition();
    }
    bool StartEngine() {
        if (!Bridge.Initialized()) {
            Bridge.Start();
            Run(0.1);
        }
        if (Bridge.BeginStartHold(true) != StartRequestResult::Started) return false;
        const bool on = RunUntil(10, [&] { return Bridge.EngineState() == "on"; });
        Bridge.ReleaseStartHold();
        Run(0.2);
        return on;
    }
};

}  // namespace Torvane::Runtime
