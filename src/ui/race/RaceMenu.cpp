#include "ui/race/RaceMenu.h"

namespace Torvane::UI {

namespace {

constexpr float OpenSeconds = 6;

}  // namespace

RaceMenu::RaceMenu(TouchControlRouter& touches) : Element("rs-panel rs-menu"), _touches(touches) {}

PressButton& RaceMenu::Add(const Text& text, std::string_view classes, std::function<void()> chosen) {
    auto& item = Make<PressButton>(text, "secondary", "rs-btn rs-menu__item");
    Ui::AddClasses(item, classes);
    item.Clicked.Add([this, chosen = std::move(chosen)] {
        SetOpen(false);
        chosen();
    });
    _touches.Add(item);
    return item;
}

void RaceMenu::ShowSwitch(PressButton& item, const Text& on, const Text& off, bool isOn) {
    item.SetText(isOn ? on : off);
    item.SetOn(isOn);
}

void RaceMenu::SetOpen(bool open) {
    _seconds = open ? OpenSeconds : 0;
    SetClass("is-open", open);
}

void RaceMenu::Tick(float seconds) {
    if (IsOpen() && (_seconds -= seconds) <= 0) SetOpen(false);
}

}  // namespace Torvane::UI
