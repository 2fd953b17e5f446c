#include <algorithm>

#include "Page.h"
#include "audio/platform/EngineAudioRunner.h"
#include "harness/LongRace.h"
#include "runtime/SimulationBridge.h"
#include "runtime/platform/TorvaneRunner.h"
#include "ui/kit/UiSettings.h"
#include "ui/session/DriveController.h"
#include "ui/shell/AppShell.h"
#include "visuals/track/TrackView.h"

namespace Torvane {

namespace {

const Page race("race",
                "A race: --layout ID or --strip, --engine ID, --gas S (drives for so long), --brake S (then brakes), --menu, "
                "--full (the longest figures, off the road in a drift), --perf, --upright (the screen doesn't turn)",
                [](TestApp& app, const PageSwitches& switches) {
                    auto& runner = app.App.Add<Runtime::TorvaneRunner>(Text(switches.Value("engine", "v8")));
                    auto& shell = app.App.Add<UI::AppShell>();
                    app.Frames(2);
                    UI::DriveController& drive = *shell.Controller();
                    shell.SelectWorkspace("vehicle");
                    runner.Bridge()->BeginStartHold(true);
                    app.WaitFor([&] { return drive.IsOn(); });
                    drive.ReleaseStart();
                    drive.SelectCircuit(Runtime::TrackLayout::ById(switches.Value("layout", "mixed")));
                    drive.SetScene(switches.Has("strip") ? UI::DriveScene::Drag : UI::DriveScene::Circuit);
                    app.Frames(2);
                    if (switches.Has("upright"))
                        app.Resize(static_cast<int>(std::min(app.Panel.Width(), app.Panel.Height())),
                                   static_cast<int>(std::max(app.Panel.Width(), app.Panel.Height())));
                    UI::UiSettings::SetPerfOverlay(switches.Has("perf"));
                    // On the way there nothing has to be drawn.
                    Platform::Camera& camera = *app.App.Find<Visuals::TrackView>()->ViewCamera();
                    camera.Enabled = false;
                    const auto hold = [&](Platform::Key key, const char* seconds) {
                        app.Hold(key);
                        app.Wait(switches.Number(seconds, 0));
                        app.Release(key);
                    };
                    if (switches.Has("strip")) {
                        app.Strike(Platform::Key::Return);
                        app.Wait(switches.Number("gas", 0));
                    } else {
                        hold(Platform::Key::W, "gas");
                        hold(Platform::Key::S, "brake");
                    }
                    if (switches.Has("full")) {
                        runner.Bridge()->Pause();
                        app.Frames(2);
                        FillLongRace(const_cast<Runtime::SimFrame&>(*runner.Frame()));
                    }
                    if (switches.Has("menu")) app.Click("菜单");
                    camera.Enabled = true;
                    app.Frames(2);
                });

}  // namespace

}  // namespace Torvane
