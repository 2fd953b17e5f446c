#include "ui/drive/StageCard.h"

#include "runtime/SimFrame.h"
#include "runtime/TrackLayout.h"
#include "ui/kit/NumberText.h"
#include "ui/kit/Refreshing.h"

namespace Torvane::UI {

namespace {

// In the order of their enumerations
constexpr std::array<Text, 3> SceneIds{"engine", "circuit", "drag"};
constexpr std::array<Text, 4> ModeIds{"cutaway", "solid", "transparent", "exploded"};
constexpr std::array<Text, 4> ViewIds{"iso", "front", "side", "top"};

template <class Choice, std::size_t Count>
Choice ChoiceOf(const std::array<Text, Count>& ids, const Text& id) {
    return static_cast<Choice>(std::find(ids.begin(), ids.end(), id) - ids.begin());
}

template <class Choice, std::size_t Count>
const Text& IdOf(const std::array<Text, Count>& ids, Choice choice) {
    return ids[static_cast<std::size_t>(choice)];
}

SegmentedControl& Segments(Element& parent, const std::array<Text, 4>& ids, const std::array<Text, 4>& labels) {
    auto& control = parent.Make<SegmentedControl>("segmented--compact");
    for (std::size_t i = 0; i < ids.size(); ++i) control.Add(ids[i], labels[i]);
    control.SetValue(ids[0]);
    return control;
}

Text CircuitCaption(const Runtime::TrackLayout& circuit) {
    const std::string length =
        circuit.Endless ? "没有尽头" : "一圈 " + NumberText::Int(NumberText::Round(circuit.LengthM)).Str() + " m";
    return length + " · " + circuit.SurfaceName().Str();
}

}  // namespace

StageCard::StageCard(DriveController& controller) : Element("card cockpit__stage"), _controller(controller) {
    Element& trailing = Ui::CardHead("发动机结构", *this);
    _title = static_cast<Label*>(Find("card__title"));
    _caption = &Ui::Text("参数化结构示意", "caption", trailing);
    BuildScenes();
    _viewport = &Make<EngineViewport>();
    _race = &Make<RaceView>(controller);
    BuildTitles();
    BuildToolbar();
}

void StageCard::BuildScenes() {
    _scenes = &Ui::Box("stage-scenes", *this).Make<SegmentedControl>("segmented--compact");
    _scenes->Add("engine", "发动机").Add("circuit", "赛道").Add("drag", "加速赛").SetValue("engine");
    _scenes->Changed.Add([this](const Text& value) { ChooseScene(value); });
    _sceneChanged = _controller.SceneChanged.Subscribe([this](DriveScene scene) { ShowScene(scene); });
}

void StageCard::BuildTitles() {
    Element& titles = Ui::Layer("viewport__titles", _viewport->TitleSlot());
    _engineName = &Ui::Text("动力单元", "viewport__engine-name", titles);
    _engineSpec = &Ui::Text({}, "viewport__engine-spec", titles);
    _state = &_viewport->TitleSlot().Make<StatePill>("state-pill--overlay");
}

void StageCard::BuildToolbar() {
    Element& toolbar = Ui::Box("stage-toolbar", *this);
    SegmentedControl& mode = Segments(toolbar, ModeIds, EngineViewport::ModeLabels);
    mode.Changed.Add([this](const Text& id) { _viewport->SetMode(ChoiceOf<EngineStructureMode>(ModeIds, id)); });
    _viewport->ModeChanged.Add([&mode](EngineStructureMode chosen) { mode.SetValue(IdOf(ModeIds, chosen)); });
    SegmentedControl& view = Segments(toolbar, ViewIds, EngineViewport::ViewLabels);
    view.Changed.Add([this](const Text& id) { _viewport->SetView(ChoiceOf<EngineViewAngle>(ViewIds, id)); });
    _viewport->ViewChanged.Add([&view](EngineViewAngle chosen) { view.SetValue(IdOf(ViewIds, chosen)); });

    Element& buttons = Ui::Box("stage-toolbar__buttons", toolbar);
    const auto button = [&](const Text& text, auto action) {
        buttons.Make<PressButton>(text, "secondary", "btn--small").Clicked.Add(action);
    };
    button("放大", [this] { _viewport->RequestZoomStep(EngineViewport::ZoomInStep); });
    button("缩小", [this] { _viewport->RequestZoomStep(EngineViewport::ZoomOutStep); });
    button("复位视角", [this] { _viewport->RequestReset(); });
}

void StageCard::ShowEngine(const EngineInfo& engine) {
    _engineName->SetText(engine.Name);
    _engineSpec->SetText(engine.Spec);
}

void StageCard::Tick(float dt, const Rect& view) {
    _time += dt;
    _viewport->SetShown(OnScreen(*_viewport, view));
    _viewport->TickTouches(_time);
    const Runtime::SimFrame* frame = _controller.Frame();
    if (_viewport->IsShown() && frame && frame->HasState) _viewport->SetCrankDegrees(frame->DisplayCrankDegrees);
}

void StageCard::ChooseScene(const Text& value) {
    if (value == "circuit" && _controller.Scene() != DriveScene::Circuit && TrackPickerRequested.HasHandlers()) {
        _scenes->SetValue("engine");
        TrackPickerRequested();
        return;
    }
    _controller.SetScene(ChoiceOf<DriveScene>(SceneIds, value));
}

void StageCard::ShowScene(DriveScene scene) {
    _scenes->SetValue(IdOf(SceneIds, scene));
    switch (scene) {
        case DriveScene::Engine:
            _title->SetText("发动机结构");
            _caption->SetText("参数化结构示意");
            break;
        case DriveScene::Circuit:
            _title->SetText("赛道 · " + _controller.Circuit().Name.Str());
            _caption->SetText(CircuitCaption(_controller.Circuit()));
            break;
        case DriveScene::Drag:
            _title->SetText("0–400 m 加速赛");
            _caption->SetText("和 AI 并排起跑");
            break;
    }
}

}  // namespace Torvane::UI
