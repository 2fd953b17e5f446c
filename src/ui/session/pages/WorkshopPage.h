#pragma once

#include <functional>

#include "ui/session/pages/PresetsCard.h"
#include "ui/session/pages/SessionStamp.h"

namespace Torvane::UI {

class AdviceCard;
class DraftBar;
class DynoCard;
class EngineCard;
class ExhaustCard;
class InductionCard;
class LifetimeCard;
class OpenTuningCard;
class ReinforcementCard;
class SoundCard;

/// The page on which the engine is chosen, rebuilt and tuned.
class WorkshopPage : public Element {
public:
    WorkshopPage(DriveController& controller, TuneSession& session, std::function<void()> openGarage, OpenModal openModal);

    /// Once a displayed frame, while the page is shown.
    void Tick(float seconds);

private:
    void Refresh();

    TuneSession& _session;
    DraftBar* _draftBar;
    EngineCard* _engine;
    OpenTuningCard* _tuning;
    ReinforcementCard* _reinforcement;
    AdviceCard* _advice;
    DynoCard* _dyno;
    InductionCard* _induction;
    LifetimeCard* _lifetime;
    ExhaustCard* _exhaust;
    SoundCard* _sound;
    PresetsCard* _presets;

    /// What the page showed last.
    SessionStamp _shown;
    float _sinceLive = 0;
};

}  // namespace Torvane::UI
