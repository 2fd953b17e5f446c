#pragma once

#include "ui/session/DriveController.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

/// Tells a page whether anything that it shows may have changed since it last read the tune.
struct SessionStamp {
    int Edits = -1, Engine = -1;
    Text EngineState;
    bool Automatic = false, Draft = false, Busy = false;

    static SessionStamp Of(const TuneSession& session) {
        const DriveController& drive = session.Controller;
        return {session.Version(), drive.Engine.Version, drive.State(), drive.Automatic(), session.HasDraft(), session.Busy()};
    }
    friend bool operator==(const SessionStamp&, const SessionStamp&) = default;
};

}  // namespace Torvane::UI
