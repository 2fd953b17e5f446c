#include "ui/drive/StartButton.h"

#include <algorithm>

#include "runtime/SimFrame.h"

namespace Torvane::UI {

StartButton::StartButton(DriveController& controller, std::string_view extraClasses, float slipDistance)
    : HoldButton("长按启动", "primary", extraClasses), _controller(controller) {
    Pressed.Add([this] { Begin(); });
    Dragged.Add([this, slipDistance](float distance) {
        if (distance > slipDistance) LetGo();
    });
    Released.Add([this](bool) { LetGo(); });
    Clicked.Add([this] {
        if (_press == Press::Stops) _controller.StartButtonClick();
    });
}

void StartButton::Begin() {
    _press = _controller.IsOff() ? Press::Starts : _controller.IsOn() ? Press::Stops : Press::Nothing;
    if (_press == Press::Starts) _controller.BeginStart();
}

void StartButton::LetGo() {
    if (_press != Press::Starts) return;
    _press = Press::Nothing;
    _controller.ReleaseStart();
}

void StartButton::Refresh() {
    const Text& state = _controller.State();
    const bool cranking = state == "cranking", stopping = state == "stopping", on = state == "on", catching = state == "catching";
    SetProgress(on || catching ? 1 : cranking ? static_cast<float>(CrankProgress(_controller)) : 0);
    SetText(cranking   ? Text("继续按住…")
            : catching ? Text("点火完成…")
            : on       ? Text("熄火")
            : stopping ? Text("熄火滑行中…")
                       : Text("长按启动"));
    SetInteractable(!stopping);
    SetClass("is-running", on);
    SetClass("is-arming", cranking);
}

double StartButton::CrankProgress(const DriveController& controller) {
    const Runtime::SimFrame* frame = controller.Frame();
    // The newest frame may still show the engine as it was before the press.
    if (!frame || !frame->HasState || frame->EngineState != Runtime::EngineStateKind::Cranking) return 0;
    const double cranked = frame->FixedPhysics.SimTime - frame->CrankStartedAt;
    return std::clamp(cranked / std::max(1.0, controller.Engine.StartHoldMs), 0.0, 1.0);
}

}  // namespace Torvane::UI
