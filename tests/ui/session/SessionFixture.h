#pragma once

#include "ui/session/DriveFixture.h"
#include "ui/session/TempStorage.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

/// A launch of the app without a window. Its files are the present TempStorage's.
struct SessionFixture : DriveFixture {
    TuneStorage Storage;
    TuneSession Session{Drive, Storage};
    std::vector<std::string> Said;
    bool Restored = Session.RestoreDraftBeforeStart();

    SessionFixture() {
        Session.Status.Add([this](const Text& text) { Said.push_back(text.Str()); });
        Bridge.QueueConfiguration();
        Run(0.1);
    }

    void Run(double seconds) {
        for (double t = 0; t < seconds - 1e-9; t += FrameS) {
            DriveFixture::Run(FrameS);
            Session.Tick(FrameS);
        }
    }
    bool FinishReload() {
        for (double t = 0; t < 30 && Session.Busy(); t += FrameS) Run(FrameS);
        return !Session.Busy();
    }
    std::string LastSaid() const { return Said.empty() ? "" : Said.back(); }
    /// The whole tune, without the time.
    std::string Tune() const { return Session.Model().CaptureTune("", 0).ToString(); }
    double Stroke() const { return Session.Model().CurrentEngineBuild().StrokeMm; }
};

}  // namespace Torvane::UI
