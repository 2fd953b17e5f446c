#include "ui/session/pages/WorkshopPage.h"

#include "ui/session/pages/AdviceCard.h"
#include "ui/session/pages/DraftBar.h"
#include "ui/session/pages/DynoCard.h"
#include "ui/session/pages/EngineCard.h"
#include "ui/session/pages/ExhaustCard.h"
#include "ui/session/pages/InductionCard.h"
#include "ui/session/pages/LifetimeCard.h"
#include "ui/session/pages/OpenTuningCard.h"
#include "ui/session/pages/ReinforcementCard.h"
#include "ui/session/pages/SoundCard.h"

namespace Torvane::UI {

WorkshopPage::WorkshopPage(DriveController& controller, TuneSession& session, std::function<void()> openGarage,
                           OpenModal openModal)
    : Element("page page--workshop"), _session(session) {
    _draftBar = &Make<DraftBar>(session, "运行中也能调校", false);
    Element& columns = Ui::Box("workspace-columns", *this);
    Element& left = Ui::Box("workspace-column", columns);
    _engine = &left.Make<EngineCard>(session, std::move(openGarage));
    _tuning = &left.Make<OpenTuningCard>(session);
    _reinforcement = &left.Make<ReinforcementCard>(session);
    Element& right = Ui::Box("workspace-column", columns);
    _advice = &right.Make<AdviceCard>(controller);
    _dyno = &right.Make<DynoCard>(session);
    _induction = &right.Make<InductionCard>(session);
    _lifetime = &right.Make<LifetimeCard>(session);
    _exhaust = &right.Make<ExhaustCard>(session);
    _sound = &right.Make<SoundCard>(session);
    _presets = &right.Make<PresetsCard>(session, std::move(openModal));
}

void WorkshopPage::Tick(float seconds) {
    if (SessionStamp now = SessionStamp::Of(_session); now != _shown) {
        _shown = std::move(now);
        Refresh();
    }
    _advice->Tick(seconds);
    _dyno->Tick(seconds);

    constexpr float LiveInterval = 0.25f;
    _sinceLive += seconds;
    if (_sinceLive < LiveInterval) return;
    _sinceLive = 0;
    _lifetime->Live();
}

void WorkshopPage::Refresh() {
    _draftBar->Refresh();
    _engine->Refresh();
    _tuning->Refresh();
    _reinforcement->Refresh();
    _induction->Refresh();
    _lifetime->Refresh();
    _exhaust->Refresh();
    _sound->Refresh();
    _presets->Refresh();
    SetEnabled(!_session.Busy());
}

}  // namespace Torvane::UI
