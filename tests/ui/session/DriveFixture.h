#pragma once

#include <string>
#include <vector>

#include "runtime/Fixture.h"
#include "ui/session/DriveController.h"

namespace Torvane::UI {

/// An engine and whoever drives it, without a window.
struct DriveFixture : Runtime::RuntimeFixture {
    static constexpr double FrameS = 1.0 / 60;

    DriveController Drive{Bridge};
    std::vector<std::string> Notices;

    DriveFixture() {
        Drive.Notice.Add([this](const Text& text) { Notices.push_back(text.Str()); });
        Bridge.Start();
        Run(0.1);
    }

    /// Displayed frames, as the app makes them.
    void Run(double seconds) {
        for (double t = 0; t < seconds - 1e-9; t += FrameS) {
            Clock->Advance(FrameS * 1000);
            Host.RunOnce();
            Bridge.Update();
            Drive.Tick(FrameS);
            Bridge.FlushPending();
        }
    }
    template <class Condition>
    bool RunUntil(double seconds, Condition&& condition) {
        for (double t = 0; t < seconds && !condition(); t += FrameS) Run(FrameS);
        return condition();
    }
    bool StartEngine() {
        if (Drive.BeginStart() != StartRequestResult::Started) return false;
        const bool on = RunUntil(10, [&] { return Drive.IsOn(); });
        Drive.ReleaseStart();
        Run(0.5);
        return on;
    }
    /// The frame that the controller sees until the next one comes, to set a situation that is hard to drive into.
    Runtime::SimFrame& Situation() { return const_cast<Runtime::SimFrame&>(*Bridge.Frame()); }
    std::string LastNotice() const { return Notices.empty() ? "" : Notices.back(); }
};

}  // namespace Torvane::UI
