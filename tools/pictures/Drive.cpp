#include <chrono>
#include <thread>

#include "Page.h"
#include "ui/drive/DriveStand.h"

namespace Torvane {

namespace {

const Page drive(
    "drive",
    "The drive page: --engine ID, --rpm N (0 leaves the engine off), --throttle PERCENT, --gear N, --scroll POINTS, --scenes, "
    "--folded",
    [](TestApp& app, const PageSwitches& switches) {
        auto& runner = app.App.Add<Runtime::TorvaneRunner>(Text(switches.Value("engine", "v8")));
        auto& view = app.App.Add<Visuals::EngineView>(&runner);
        auto& stand = app.App.Add<UI::DriveStand>(runner, &view);
        app.Frames(2);
        if (switches.Has("scenes")) stand.Page->OfferScenes({});
        if (switches.Has("folded") && stand.Console) stand.Console->SetCollapsed(true);

        // The engine runs in real time: nothing is drawn until it has come to the speed in question, and then it stands still.
        UI::DriveController& controller = *stand.Controller;
        UI::Ui::Show(*stand.Scroll, false);
        const auto wait = [&](const auto& condition) {
            while (!condition()) {
                std::this_thread::sleep_for(std::chrono::milliseconds(4));
                app.Frames();
            }
        };
        const Text notice = static_cast<const Platform::Label*>(stand.Page->Find("notice__text"))->GetText();
        const double rpm = switches.Number("rpm", 4200);
        if (rpm > 0) {
            wait([&] { return controller.BeginStart() == Runtime::StartRequestResult::Started; });
            wait([&] { return controller.IsOn(); });
            controller.ReleaseStart();
            const int gear = static_cast<int>(switches.Number("gear", 3));
            controller.SetAutomatic(false);
            controller.SelectGear(gear);
            controller.SetThrottleHold(true);
            controller.SetThrottleFromPointer(switches.Number("throttle", 62));
            wait([&] { return stand.Frame().Rpm >= rpm && controller.Gear() == gear; });
            stand.Page->SetNotice(notice);
        }
        runner.Bridge()->Pause();
        UI::Ui::Show(*stand.Scroll, true);
        app.Frames();
        stand.Scroll->SetOffset(static_cast<float>(switches.Number("scroll", 0)));
        // Needles and texts follow; meanwhile there is no need for the engine.
        UI::Ui::Show(stand.Page->Viewport(), false);
        app.Frames(60);
        UI::Ui::Show(stand.Page->Viewport(), true);
        app.Frames();
        view.SettleTransitions();
    });

}  // namespace

}  // namespace Torvane
