#include "ui/race/RaceMessages.h"

namespace Torvane::UI {

void RaceBanner::Show(const Text& text, Look look) {
    Ui::Show(*this, !text.Empty());
    if (text.Empty()) return;
    SetText(text);
    SetClass("is-off", look == Look::Bad);
    SetClass("is-win", look == Look::Good || look == Look::Go);
    SetClass("is-count", look == Look::Count || look == Look::Go);
}

void RaceNotice::Say(const Text& text) {
    constexpr float NoticeSeconds = 3.2f;
    SetText(text);
    _seconds = NoticeSeconds;
    Ui::Show(*this, true);
}

void RaceNotice::Clear() {
    _seconds = 0;
    Ui::Show(*this, false);
}

void RaceNotice::Tick(float seconds) {
    if (_seconds > 0 && (_seconds -= seconds) <= 0) Clear();
}

}  // namespace Torvane::UI
