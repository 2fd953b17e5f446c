#pragma once

#include "ui/kit/ChoiceGrid.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

/// The pipes in front of and behind the collector; both can be changed while the engine runs.
class ExhaustCard : public Element {
public:
    explicit ExhaustCard(TuneSession& session);

    void Refresh();

private:
    TuneSession& _session;
    ChoiceGrid* _header;
    ChoiceGrid* _tail;
};

}  // namespace Torvane::UI
