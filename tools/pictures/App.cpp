#include "Page.h"
#include "audio/platform/EngineAudioRunner.h"
#include "runtime/platform/TorvaneRunner.h"
#include "ui/drive/DrivePage.h"
#include "ui/session/TuneSession.h"
#include "ui/shell/AppShell.h"
#include "visuals/engine/EngineView.h"

namespace Torvane {

namespace {

const Page whole("app",
                 "Any page of the app: --workspace drive|engine|vehicle, --engine ID, --click TEXT, --scroll POINTS, --seconds S",
                 [](TestApp& app, const PageSwitches& switches) {
                     auto& runner = app.App.Add<Runtime::TorvaneRunner>(Text(switches.Value("engine", "")));
                     auto& shell = app.App.Add<UI::AppShell>();
                     app.App.Add<Audio::EngineAudioRunner>();
                     app.App.Add<Visuals::EngineView>(&runner);
                     app.Frames(3);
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
