#pragma once

#include <vector>

#include "ui/kit/Collapsible.h"
#include "ui/kit/ParamRow.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

/// Controls that the running simulation follows while they are dragged: response, acoustics, afterfire, wear and fuel.
class SoundCard : public Collapsible {
public:
    explicit SoundCard(TuneSession& session);

    void Refresh();

private:
    struct Control {
        Text Id;
        ParamRow* Row;
    };

    void Commit(const Control& control, const Text& text);

    TuneSession& _session;
    std::vector<Control> _controls;
    Element* _afterfire = nullptr;
    Label* _dieselNote = nullptr;
};

}  // namespace Torvane::UI
