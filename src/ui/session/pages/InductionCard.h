#pragma once

#include "ui/kit/SegmentedControl.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

/// How the engine gets its air: as built, by itself, by turbocharger or by supercharger.
class InductionCard : public Element {
public:
    explicit InductionCard(TuneSession& session);

    void Refresh();

private:
    TuneSession& _session;
    SegmentedControl* _mode;
    Label* _effect;
};

}  // namespace Torvane::UI
