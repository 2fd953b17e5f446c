#pragma once

#include "ui/kit/PressButton.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

/// Tells at the top of a page whether edits hold at once or wait in the structural draft, applies or discards that draft,
/// and shows the session's latest message.
class DraftBar : public Element {
public:
    /// The heading is shown while nothing waits.
    DraftBar(TuneSession& session, Text heading, bool vehiclePage);

    void Refresh();

private:
    /// Title and text while a draft waits.
    void ShowDraft(const TuneSession::StructuralDraft& draft, bool engineOff);

    TuneSession& _session;
    const Text _heading;
    const bool _vehiclePage;
    Label* _title;
    Label* _text;
    Label* _status;
    Element* _buttons;
    PressButton* _discard;
    PressButton* _apply;
    Subscription _told;
};

}  // namespace Torvane::UI
