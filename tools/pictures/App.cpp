#include "Page.h"
#include "audio/platform/EngineAudioRunner.h"
#include "runtime/platform/TorvaneRunner.h"
#include "ui/drive/DrivePage.h"
#include "ui/session/TuneSession.h"
#include "ui/shell/AppShell.h"
#include "visuals/engine/EngineView.h"

namespace Torvane {

namespace {

/// Brings the engine to a speed, if one is asked for.
void Rev(TestApp& app, const PageSwitches& switches, Runtime::SimulationBridge& bridge) {
    const double rpm = switches.Number("rpm", 0);
    if (rpm <= 0) return;
    app.WaitFor([&] { return bridge.BeginStartHold(true) == Runtime::StartRequestResult::Started; });
    app.WaitFor([&] { return bridge.EngineState() == "on"; });
    bridge.ReleaseStartHold();
    if (switches.Has("gear")) bridge.SelectGear(switches.Number("gear", 1));
    bridge.SetControlValue("throttle", switches.Number("throttle", 62));
    app.WaitFor([&] { return bridge.Frame()->Rpm >= rpm; }, 60);
}

const Page whole("app",
                 "The whole app: --workspace drive|engine|vehicle, --engine ID, --rpm N, --gear N, --click TEXT, --scroll POINTS, "
                 "--seconds S",
                 [](TestApp& app, const PageSwitches& switches) {
                     auto& runner = app.App.Add<Runtime::TorvaneRunner>(Text(switches.Value("engine", "")));
                     auto& shell = app.App.Add<UI::AppShell>();
                     app.App.Add<Audio::EngineAudioRunner>();
                     app.App.Add<Visuals::EngineView>(&runner);
                     app.Frames(3);
                     Rev(app, switches, *runner.Bridge());
                     shell.SelectWorkspace(switches.Value("workspace", "drive"));
                     app.Frames(2);
                     if (switches.Has("click")) app.Click(switches.Value("click", ""));
                     if (switches.Has("scroll"))
                         static_cast<Platform::ScrollView*>(app.Find(".app__scroll"))
                             ->SetOffset(static_cast<float>(switches.Number("scroll", 0)));
                     app.Wait(switches.Number("seconds", 0.2));
                 });

}  // namespace

}  // namespace Torvane
