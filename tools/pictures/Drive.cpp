#include <cmath>

#include "Page.h"
#include "audio/platform/EngineAudioRunner.h"
#include "runtime/SimulationBridge.h"
#include "runtime/platform/TorvaneRunner.h"
#include "ui/drive/DrivePage.h"
#include "ui/drive/MobileConsole.h"
#include "ui/shell/AppShell.h"
#include "visuals/engine/EngineView.h"

namespace Torvane {

namespace {

/// Holds the start button, then drives off in a gear until the engine turns fast enough.
void Drive(TestApp& app, const PageSwitches& switches, UI::DriveController& controller) {
    const double rpm = switches.Number("rpm", 4200);
    if (rpm <= 0) return;
    app.WaitFor([&] { return controller.BeginStart() == Runtime::StartRequestResult::Started; });
    app.WaitFor([&] { return controller.IsOn(); });
    controller.ReleaseStart();
    const int gear = static_cast<int>(switches.Number("gear", 3));
    controller.SetAutomatic(false);
    controller.SelectGear(gear);
    app.WaitFor([&] { return controller.Gear() == gear; });
    controller.PointerThrottle(true);
    controller.SetThrottleFromPointer(switches.Number("throttle", 62));
    app.WaitFor([&] { return controller.Frame()->Rpm >= rpm; }, 60);
}

const Page drive(
    "drive",
    "The drive page: --engine ID, --rpm N (0 leaves the engine off), --throttle PERCENT, --gear N, --alert TEXT, --failed "
    "REASON, --scroll POINTS, --folded",
    [](TestApp& app, const PageSwitches& switches) {
        auto& runner = app.App.Add<Runtime::TorvaneRunner>(Text(switches.Value("engine", "v8")));
        auto& shell = app.App.Add<UI::AppShell>();
        auto& view = app.App.Add<Visuals::EngineView>(&runner);
        app.Frames(2);
        // On the way there nothing has to be drawn.
        Platform::Element& frame = *app.Find(".app");
        UI::Ui::Show(frame, false);
        Drive(app, switches, *shell.Controller());
        runner.Bridge()->Pause();
        UI::Ui::Show(frame, true);
        if (switches.Has("folded")) static_cast<UI::MobileConsole*>(app.Find(".console"))->SetCollapsed(true);
        app.Frames();
        static_cast<Platform::ScrollView*>(app.Find(".app__scroll"))->SetOffset(static_cast<float>(switches.Number("scroll", 0)));
        // No other frame comes any more.
        if (switches.Has("alert"))
            const_cast<Runtime::SimFrame*>(runner.Frame())->Systems.Alerts = {{"", switches.Value("alert", ""), "warning"},
                                                                              {"", "机油过热", "critical"}};
        if (switches.Has("failed")) {
            auto& damage = const_cast<Runtime::SimFrame*>(runner.Frame())->Damage;
            damage.Present = damage.Failed = true;
            damage.Fault = switches.Value("failed", "");
        }
        // The needles and texts follow, without the engine, which takes the most time.
        UI::Ui::Show(shell.Drive()->Viewport(), false);
        app.Frames(60);
        UI::Ui::Show(shell.Drive()->Viewport(), true);
        app.Frames();
        view.SettleTransitions();
    });

const Page charts(
    "charts",
    "The live charts, open: --engine ID, --rpm N (0 leaves the engine off), --throttle PERCENT, --gear N, --header ID, "
    "--exhaust KIND, --lift S (releases the throttle this long before the picture)",
    [](TestApp& app, const PageSwitches& switches) {
        app.App.Add<Runtime::TorvaneRunner>(Text(switches.Value("engine", "v8")));
        auto& shell = app.App.Add<UI::AppShell>();
        app.App.Add<Audio::EngineAudioRunner>();
        app.Frames(2);
        shell.Session()->SetHeader(switches.Value("header", "stock"));
        shell.Session()->SetExhaust(switches.Value("exhaust", "stock"));

        // Nothing but the charts, on a screen that holds them all
        UI::ChartsPanel& panel = shell.Drive()->Charts();
        for (const auto& other : shell.Drive()->Children())
            if (other.get() != &panel) UI::Ui::Show(*other, false);
        Platform::Element& frame = *app.Find(".app");
        UI::Ui::Show(frame, false);
        Drive(app, switches, *shell.Controller());
        UI::Ui::Show(frame, true);
        panel.SetExpanded(true);
        const auto& scroll = static_cast<Platform::ScrollView&>(*app.Find(".app__scroll"));
        for (int i = 0; i < 3; i++) {
            app.Frames(2);
            app.Resize(static_cast<int>(app.Panel.Width()), static_cast<int>(std::ceil(app.Panel.Height() + scroll.MaxOffset())));
        }
        if (switches.Has("lift")) {
            shell.Controller()->SetThrottleFromPointer(0);
            app.Wait(switches.Number("lift", 0));
        }
        app.Wait(0.2);
    });

}  // namespace

}  // namespace Torvane
