#include "ui/race/GearSelector.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "ui/kit/NumberText.h"

namespace Torvane::UI {

namespace {

/// Up or down, in points.
constexpr float SlideThreshold = 10;
constexpr Text ModeNames[] = {"D", "N", "M"};

TextCache manualNames([](std::int64_t gear) { return Text("M" + std::to_string(gear)); }, 32);

Text ManualName(int gear) { return gear < 0 ? Text("MR") : gear == 0 ? Text("M") : manualNames.Get(gear); }

}  // namespace

GearSelector::GearSelector() : Element("rs-shift") {
    for (CellParts& cell : _cells) {
        cell.Box = &Ui::Layer("rs-shift__cell", *this);
        cell.Caption = &Ui::Text({}, "rs-shift__label", *cell.Box);
    }
    ListenToPointers();
    _shown.Gear = 0;
    Show(RaceGearMode::Drive, 1);
}

void GearSelector::ListenToPointers() {
    On(EventType::PointerDown, [this](UiEvent& event) {
        if (_holder != None || !Begin(event.PointerId, event.Position)) return;
        CapturePointer(event.PointerId, true);
        event.Stop();
    });
    On(EventType::PointerMove, [this](UiEvent& event) {
        if (event.PointerId == _holder) Move(event.Position);
    });
    // The press ends first: letting go of the pointer would cancel it.
    const auto end = [this](UiEvent& event, Point position, bool cancelled) {
        if (event.PointerId != _holder) return;
        End(position, cancelled);
        if (HasPointerCapture(event.PointerId)) ReleasePointer(event.PointerId);
    };
    On(EventType::PointerUp, [end](UiEvent& event) { end(event, event.Position, false); });
    for (const EventType lost : {EventType::PointerCancel, EventType::CaptureLost})
        On(lost, [this, end](UiEvent& event) { end(event, _downPosition, true); });
}

bool GearSelector::TouchBegan(int finger, Point position) {
    return _holder == None && Begin(finger + TouchControlRouter::FingerKeyBase, position);
}

void GearSelector::TouchMoved(int finger, Point position) {
    if (finger + TouchControlRouter::FingerKeyBase == _holder) Move(position);
}

void GearSelector::TouchEnded(int finger, Point position, bool cancelled) {
    if (finger + TouchControlRouter::FingerKeyBase == _holder) End(position, cancelled);
}

int GearSelector::CellAt(Point position) const {
    const Rect box = ContentRect();
    if (box.Height < 1) return 0;
    return std::clamp(static_cast<int>((ToLocal(position).Y - box.Y) / (box.Height / 3)), 0, 2);
}

bool GearSelector::Begin(int key, Point position) {
    if (!IsEnabledInHierarchy()) return false;
    _holder = key;
    _downPosition = position;
    _sliding = false;
    _hover = None;
    const int cell = CellAt(position);
    _shifted = Mode() == RaceGearMode::Manual && cell != 1;
    if (_shifted) {
        _cells[static_cast<std::size_t>(cell)].Box->AddClass("is-pressed");
        StepRequested(cell == 0 ? 1 : -1);
    }
    return true;
}

void GearSelector::Move(Point position) {
    if (_shifted || (!_sliding && std::fabs(position.Y - _downPosition.Y) < SlideThreshold)) return;
    _sliding = true;
    _hover = CellAt(position);
    Show(_shown.Mode, _shown.Gear);
}

void GearSelector::End(Point position, bool cancelled) {
    _holder = None;
    for (const CellParts& cell : _cells) cell.Box->RemoveClass("is-pressed");
    const bool slid = std::exchange(_sliding, false), shifted = std::exchange(_shifted, false);
    const int hovered = std::exchange(_hover, None);
    const auto target = static_cast<RaceGearMode>(slid ? hovered : CellAt(position));
    Show(_shown.Mode, _shown.Gear);
    if (cancelled || shifted) return;
    if (slid)
        ModeRequested(target);
    else if (TapSelects)
        ModeRequested(Mode() == RaceGearMode::Manual ? RaceGearMode::Drive : target);
    else
        Tapped();
}

void GearSelector::Draw(const State& state) {
    if (state == _shown) return;
    _shown = state;
    const bool gate = !state.Sliding && state.Mode == RaceGearMode::Manual;
    SetClass("is-gate", gate);
    SetClass("is-sliding", state.Sliding);
    const int chosen = state.Sliding ? state.Hover : gate ? 1 : static_cast<int>(state.Mode);
    const Text gateNames[] = {"+", ManualName(state.Gear), "−"};
    for (int i = 0; i < 3; i++) {
        const CellParts& cell = _cells[static_cast<std::size_t>(i)];
        cell.Caption->SetText(gate ? gateNames[i] : ModeNames[i]);
        cell.Box->SetClass("is-on", i == chosen);
        cell.Box->SetClass("is-step", gate && i != 1);
    }
}

}  // namespace Torvane::UI
