#pragma once

#include "ui/drive/EngineViewport.h"
#include "ui/drive/RaceView.h"
#include "ui/drive/StatePill.h"
#include "ui/kit/SegmentedControl.h"
#include "ui/session/DriveController.h"

namespace Torvane::UI {

/// The engine in 3D with its title and its view controls, and the way to the races.
class StageCard : public Element {
public:
    explicit StageCard(DriveController& controller);

    EngineViewport& Viewport() const { return *_viewport; }
    RaceView& Race() const { return *_race; }
    SegmentedControl& SceneSwitch() const { return *_scenes; }
    /// The user wants a circuit and has yet to choose which. When nobody hears it, the last one is entered.
    Event<> TrackPickerRequested;

    void ShowEngine(const EngineInfo& engine);
    void ShowState(const Text& engineState) { _state->Show(engineState); }
    void Tick(float dt, const Rect& view);

private:
    void BuildScenes();
    void BuildTitles();
    void BuildToolbar();
    void ChooseScene(const Text& value);
    void ShowScene(DriveScene scene);

    DriveController& _controller;
    Label* _title;
    Label* _caption;
    SegmentedControl* _scenes;
    EngineViewport* _viewport;
    RaceView* _race;
    Label* _engineName;
    Label* _engineSpec;
    StatePill* _state;
    /// The time that double taps are measured with, in seconds.
    double _time = 0;
    Subscription _sceneChanged;
};

}  // namespace Torvane::UI
