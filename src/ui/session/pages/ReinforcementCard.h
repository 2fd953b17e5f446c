#pragma once

#include <vector>

#include "ui/kit/ParamRow.h"
#include "ui/kit/SwitchToggle.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

/// How much more than the factory's the engine's parts bear, and the switch that makes everything last for ever.
class ReinforcementCard : public Element {
public:
    explicit ReinforcementCard(TuneSession& session);

    void Refresh();

private:
    TuneSession& _session;
    std::vector<std::pair<Text, ParamRow*>> _rows;
    SwitchToggle* _invincible;
    Label* _invincibleStatus;
};

}  // namespace Torvane::UI
