#pragma once

#include <array>
#include <functional>

#include "ui/kit/Ui.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

/// Which engine is loaded, which one waits in the draft, and the way to the garage.
class EngineCard : public Element {
public:
    EngineCard(TuneSession& session, std::function<void()> openGarage);

    void Refresh();

private:
    TuneSession& _session;
    Label* _name;
    Label* _spec;
    Label* _pending;
    std::array<Label*, 5> _facts;
};

}  // namespace Torvane::UI
