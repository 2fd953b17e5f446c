#include "ui/race/RaceMessages.h"

#include "runtime/SimFrame.h"

namespace Torvane::UI {

Text WhatIsBroken(const Runtime::SimFrame& frame) {
    if (frame.Damage.IsBroken()) return "发动机坏了 · 退出后在驾驶页修理";
    if (frame.TransmissionDamage.IsBroken()) return "变速箱坏了 · 退出后在驾驶页修理";
    return {};
}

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
    if (_seconds > 0 && (_seconds -= Ui::ReadingTime(seconds)) <= 0) Clear();
}

}  // namespace Torvane::UI
