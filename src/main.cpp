#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <optional>

#include "platform/app/Application.h"
#include "platform/system/SystemInfo.h"
#include "runtime/platform/TorvaneRunner.h"
#include "visuals/engine/EngineView.h"
#include "visuals/engine/EngineViewPerformance.h"
#include "visuals/engine/EngineViewScene.h"

using namespace Torvane;
using Platform::Application;

namespace {

const std::vector<std::string>& Arguments() { return Platform::SystemInfo::Current().Arguments; }

bool Has(const char* argument) { return std::ranges::find(Arguments(), argument) != Arguments().end(); }

/// What follows the last such switch; absent when nothing does.
std::optional<std::string> ValueOf(const char* argument) {
    std::optional<std::string> value;
    for (std::size_t i = 0; i + 1 < Arguments().size(); ++i)
        if (Arguments()[i] == argument) value = Arguments()[i + 1];
    return value;
}

/// Tests that drive the app by themselves go on while somebody works in another window.
bool DrivesItself() {
    return std::getenv("TORVANE_AUTOTEST") || Has("-torvane-autotest") || Has("-audiobench") || Has("-engineViewPerf");
}

/// Only the engine view, for developers.
int RunEngineView(Application& app, const std::optional<std::string>& report) {
    auto& runner = app.Add<Runtime::TorvaneRunner>();
    auto& view = app.Add<Visuals::EngineView>(&runner);
    if (!report) {
        app.Add<Visuals::EngineViewScene>(runner, view);
        app.Run();
        return 0;
    }
    const auto& pass = app.Add<Visuals::EngineViewPerformance>(runner, view, *report);
    app.Run();
    return pass.Succeeded() ? 0 : 1;
}

}  // namespace

int main() {
    try {
        Application app(Platform::ApplicationOptions::Read(Arguments()));
        app.RunsInBackground = DrivesItself();
        const auto report = ValueOf("-engineViewPerf");
        if (report || Has("-engineView")) return RunEngineView(app, report);
        app.Run();
        return 0;
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
}
