#include "Page.h"
#include "runtime/SimulationBridge.h"
#include "runtime/platform/TorvaneRunner.h"
#include "visuals/engine/EngineView.h"

namespace Torvane {

namespace {

using namespace Visuals;

/// The simulation's running engine alone, over the whole picture.
const Page engine(
    "engine",
    "The engine in 3D: --engine ID, --rpm N, --mode cutaway|solid|transparent|exploded, --view iso|front|side|top, --quality "
    "low|medium|high",
    [](TestApp& app, const PageSwitches& switches) {
        auto& runner = app.App.Add<Runtime::TorvaneRunner>(Text(switches.Value("engine", "v8")));
        app.Frames(2);
        const double rpm = switches.Number("rpm", 0);
        if (rpm > 0) {
            app.WaitFor([&] { return runner.Bridge()->BeginStartHold(true) == Runtime::StartRequestResult::Started; });
            app.WaitFor([&] { return runner.Bridge()->EngineState() == "on"; });
            runner.Bridge()->ReleaseStartHold();
            runner.Bridge()->SetControlValue("throttle", 60);
            app.WaitFor([&] { return runner.Frame()->Rpm >= rpm; });
        }
        // Exactly as it ran at this moment; on the way there nothing had to be drawn.
        auto& view = app.App.Add<EngineView>();
        view.SetConfiguration(runner.Model()->Configuration());
        view.SetFrame(*runner.Frame(), 0);
        view.RenderToTexture = false;
        view.SetQuality(static_cast<EngineVisualQuality>(2 - switches.Choice("quality", {"high", "medium", "low"})));
        view.SetViewportSize(app.Panel.PixelWidth(), app.Panel.PixelHeight());
        view.SetMode(static_cast<EngineViewMode>(switches.Choice("mode", {"cutaway", "solid", "transparent", "exploded"})), true);
        view.SetView(static_cast<EngineViewAngle>(switches.Choice("view", {"iso", "front", "side", "top"})), true);
        view.SettleTransitions();
        view.Tick(0);
    });

}  // namespace

}  // namespace Torvane
