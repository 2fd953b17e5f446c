#include <benchmark/benchmark.h>

#include <algorithm>

#include "PageStand.h"
#include "base/AllocatedBytes.h"
#include "ui/drive/charts/ChartsPanel.h"

using namespace Torvane;
using namespace Torvane::UI;

namespace {

/// A displayed frame with all charts on the screen and the engine at 6,000 RPM.
void ChartsFrame(benchmark::State& state, const char* engine, bool open) {
    PageStand stand;
    stand.Session.SelectEngine(engine);
    auto& charts = stand.Scroll->Content().Make<ChartsPanel>(stand.Drive, &stand.Session);
    charts.SetExpanded(open);
    stand.Scroll->Set(StyleProperty::Height, Percent(100));
    stand.TickPage = [&](float seconds) { charts.Tick(seconds, stand.Scroll->WorldBounds()); };
    stand.StartEngine();
    stand.Drive.PointerThrottle(true);
    const auto simulate = [&] {
        stand.Drive.SetThrottleFromPointer(std::clamp((6100 - stand.Drive.Frame()->Rpm) / 4, 0.0, 100.0));
        stand.Simulate();
    };
    for (int i = 0; i < 1800; i++) {
        simulate();
        stand.Show();
    }
    std::int64_t bytes = 0;
    for (auto _ : state) {
        state.PauseTiming();
        simulate();
        const std::int64_t before = AllocatedBytes();
        state.ResumeTiming();
        stand.Show();
        state.PauseTiming();
        bytes += AllocatedBytes() - before;
        state.ResumeTiming();
    }
    state.counters["bytes"] = static_cast<double>(bytes) / static_cast<double>(state.iterations());
    state.counters["rpm"] = stand.Drive.Frame()->Rpm;
}
// Promised: below 3 ms; folded, nothing. Bytes are texts of figures that come up for the first time.
BENCHMARK_CAPTURE(ChartsFrame, V8, "v8", true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ChartsFrame, W16, "w16", true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ChartsFrame, Folded, "v8", false)->Unit(benchmark::kMillisecond)->Iterations(5000);

}  // namespace
