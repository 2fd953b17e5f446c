#include "Page.h"
#include "runtime/SimulationBridge.h"
#include "runtime/platform/TorvaneRunner.h"
#include "ui/kit/Collapsible.h"
#include "ui/session/DriveController.h"
#include "ui/session/pages/GarageDialog.h"
#include "ui/shell/AppShell.h"

namespace Torvane {

namespace {

UI::AppShell& Open(TestApp& app, const PageSwitches& switches, const Text& workspace) {
    app.App.Add<Runtime::TorvaneRunner>(Text(switches.Value("engine", "")));
    auto& shell = app.App.Add<UI::AppShell>();
    app.Frames(3);
    if (switches.Has("running")) {
        UI::DriveController& drive = *shell.Controller();
        drive.Bridge.BeginStartHold(true);
        app.WaitFor([&] { return drive.IsOn(); });
        drive.ReleaseStart();
    }
    shell.SelectWorkspace(workspace);
    app.Frames(2);
    return shell;
}

void Scroll(TestApp& app, const PageSwitches& switches) {
    dynamic_cast<Platform::ScrollView&>(*app.Find(".app__scroll")).SetOffset(static_cast<float>(switches.Number("scroll", 0)));
    app.Wait(0.5);
}

const Page workshop("workshop", "The workshop: --engine ID, --running, --stroke MM, --sound, --scroll POINTS",
                    [](TestApp& app, const PageSwitches& switches) {
                        UI::AppShell& shell = Open(app, switches, "engine");
                        if (switches.Has("stroke")) shell.Session()->SetBuildValue("strokeMm", switches.Number("stroke", 95));
                        if (switches.Has("sound")) dynamic_cast<UI::Collapsible&>(*app.Find(".sound-card")).SetExpanded(true);
                        app.Frames(2);
                        Scroll(app, switches);
                    });

const Page vehicle("vehicle", "Gearbox, vehicle and road: --engine ID, --running, --scroll POINTS",
                   [](TestApp& app, const PageSwitches& switches) {
                       Open(app, switches, "vehicle");
                       Scroll(app, switches);
                   });

const Page garage("garage",
                  "The engine garage: --engine ID, --running, --filter all|playable|turbo|na|motorcycle|diesel, --search TEXT, "
                  "--chosen NAME",
                  [](TestApp& app, const PageSwitches& switches) {
                      UI::AppShell& shell = Open(app, switches, "engine");
                      shell.OpenGarage();
                      app.Frames(2);
                      shell.Garage()->SetFilter(switches.Value("filter", "all"), Text(switches.Value("search", "")));
                      app.Frames(2);
                      if (switches.Has("chosen")) app.Click(switches.Value("chosen", ""));
                  });

}  // namespace

}  // namespace Torvane
