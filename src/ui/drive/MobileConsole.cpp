#include "ui/drive/MobileConsole.h"

#include <cmath>

#include "runtime/SimFrame.h"
#include "ui/drive/DriveTexts.h"
#include "ui/kit/Refreshing.h"
#include "ui/kit/UiSettings.h"

namespace Torvane::UI {

namespace {

constexpr double None = Physics::JsMath::NaN;

}  // namespace

MobileConsole::MobileConsole(DriveController& controller) : Element("console"), _controller(controller) {
    BuildHead();
    BuildBody();
    BuildActions();
    for (PressButton* button : {_toggle, _down}) _touches.Add(*button);
    _touches.Add(*_pad);
    for (PressButton* button : std::initializer_list<PressButton*>{_up, _power, _brake, _hold, _automatic}) _touches.Add(*button);
    SetCollapsed(UiSettings::ConsoleCollapsed());
}

void MobileConsole::BuildHead() {
    Element& head = Ui::Box("console__head", *this);
    Element& title = Ui::Box("console__title", head);
    _gear = &Ui::Text(DriveTexts::GearLong(0), "console__gear", title);
    Element& status = Ui::Box("console__status", title);
    _statusPrefix = &Ui::Text("待机 · ", "console__status-text", status);
    _statusA = &status.Make<NumberLabel>(std::nullopt, "console__status-num");
    _statusMiddle = &Ui::Text({}, "console__status-text", status);
    _statusB = &status.Make<NumberLabel>(std::nullopt, "console__status-num");
    _statusSuffix = &Ui::Text({}, "console__status-text", status);
    _toggle = &head.Make<PressButton>("收起", "ghost", "btn--small console__toggle");
    _toggle->Clicked.Add([this] { SetCollapsed(!_collapsed); });
}

void MobileConsole::BuildBody() {
    _body = &Ui::Box("console__body", *this);
    // Gears change as the finger lands.
    _down = &_body->Make<PressButton>("−", "secondary", "console__shift");
    _down->Pressed.Add([this] { _controller.Shift(-1); });
    _pad = &_body->Make<ThrottlePad>(_controller);
    _up = &_body->Make<PressButton>("+", "secondary", "console__shift");
    _up->Pressed.Add([this] { _controller.Shift(1); });
}

void MobileConsole::BuildActions() {
    _actions = &Ui::Box("console__actions", *this);
    _power = &_actions->Make<StartButton>(_controller, "console__power", StartButton::ThumbSlip);
    _brake = &_actions->Make<PressButton>("刹车", "secondary");
    _brake->Pressed.Add([this] { _controller.SetBrake(true); });
    _brake->Released.Add([this](bool) { _controller.SetBrake(false); });
    _hold = &_actions->Make<PressButton>("油门保持", "secondary");
    _hold->Clicked.Add([this] { _controller.SetThrottleHold(!_controller.ThrottleHold()); });
    _automatic = &_actions->Make<PressButton>("自动挡", "secondary");
    _automatic->Clicked.Add([this] { _controller.SetAutomatic(!_controller.Automatic()); });
}

void MobileConsole::SetCollapsed(bool collapsed) {
    _collapsed = collapsed;
    if (collapsed) ReleaseAll();
    SetClass("is-collapsed", collapsed);
    Ui::Show(*_body, !collapsed);
    Ui::Show(*_actions, !collapsed);
    _toggle->SetText(collapsed ? Text("驾驶台") : Text("收起"));
    UiSettings::SetConsoleCollapsed(collapsed);
    CollapsedChanged(collapsed);
}

void MobileConsole::Tick(float dt) {
    _touches.Tick();
    _power->Refresh();
    _pad->Tick();
    _timer += dt;
    if (_timer < RefreshInterval) return;
    _timer = 0;
    Refresh();
}

void MobileConsole::Refresh() {
    _gear->SetText(DriveTexts::GearLong(_controller.Gear()));
    _pad->Refresh();
    RefreshStatus();
    const bool braking = _controller.BrakeHeld(), canShift = _controller.State() != "stopping";
    _brake->SetText(braking ? Text("刹车中") : Text("刹车"));
    _brake->SetOn(braking);
    _down->SetInteractable(canShift);
    _up->SetInteractable(canShift);
    _hold->SetOn(_controller.ThrottleHold());
    _automatic->SetText(_controller.Automatic() ? Text("自动挡") : Text("手动挡"));
    _automatic->SetOn(_controller.Automatic());
}

void MobileConsole::RefreshStatus() {
    const Runtime::SimFrame* frame = _controller.Frame();
    const Text& state = _controller.State();
    const bool braking = _controller.BrakeHeld();
    const double rpm = frame && frame->HasState ? frame->Rpm : 0, throttle = _controller.Throttle();
    const Text brake = braking ? Text(" · 刹车中") : Text(), percent = braking ? Text("% · 刹车中") : Text("%");
    if (state == "cranking")
        ShowStatus("启动中 · 长按 ", StartButton::CrankProgress(_controller) * 100, "%", None, {});
    else if (state == "catching")
        ShowStatus("点火完成 · 稳定转速中", None, {}, None, {});
    else if (state == "on")
        ShowStatus({}, rpm, " RPM · 节气门 ", throttle, percent);
    else if (state == "stopping")
        ShowStatus("熄火滑行 · ", rpm, " RPM", None, brake);
    else
        ShowStatus("待机 · 节气门 ", throttle, percent, None, {});
}

void MobileConsole::ShowStatus(const Text& prefix, double a, const Text& middle, double b, const Text& suffix) {
    const auto show = [](NumberLabel& label, double value) {
        Ui::Show(label, std::isfinite(value));
        if (std::isfinite(value)) label.SetValue(value, 0, true);
    };
    _statusPrefix->SetText(prefix);
    show(*_statusA, a);
    _statusMiddle->SetText(middle);
    show(*_statusB, b);
    _statusSuffix->SetText(suffix);
}

void MobileConsole::ReleaseAll() {
    _touches.CancelAll();
    _pad->End();
    _power->Cancel();
    _brake->Cancel();
}

}  // namespace Torvane::UI
