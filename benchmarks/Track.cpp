#include <GLES3/gl3.h>
#include <benchmark/benchmark.h>

#include "harness/TestApp.h"
#include "platform/ui/Image.h"
#include "visuals/track/TrackView.h"
#include "visuals/track/TrackWorldBuilder.h"

using namespace Torvane;
using namespace Torvane::Visuals;

namespace {

const Runtime::TrackLayout& Longest() { return Runtime::TrackLayout::ById("oval"); }

/// A car on its way, drawn by the processor.
struct Race {
    explicit Race(EngineVisualQuality quality, const Runtime::TrackLayout& layout = Longest())
        : App({.Width = 1280, .Height = 720}), View(App.App.Add<TrackView>()) {
        App.Frames();
        View.SetQuality(quality);
        View.SetViewportSize(1280, 720);
        View.Show(&layout);
        App.Frames(2);
    }
    void Drive() {
        _s += 1;
        const auto [x, y, heading] = View.Layout()->At(_s);
        View.SetCar({.X = x, .Y = y, .Heading = heading, .SpeedMs = 60});
    }
    TestApp App;
    TrackView& View;

private:
    double _s = 0;
};

/// Should stay below 250 ms.
void LongestTrackWorld(benchmark::State& state) {
    // A fresh layout, so that the survey counts too.
    for (auto _ : state) {
        const Runtime::TrackLayout layout(Longest().Id, Longest().Name, Longest().Description, Longest().Segments);
        benchmark::DoNotOptimize(TrackWorldBuilder::Build(layout));
    }
}
BENCHMARK(LongestTrackWorld)->Unit(benchmark::kMillisecond);

/// World, sending it to OpenGL and the first picture; should stay below 400 ms.
void OpeningRace(benchmark::State& state) {
    Race race(EngineVisualQuality::High);
    for (auto _ : state) {
        state.PauseTiming();
        race.View.ShowStrip();
        race.App.Frames();
        state.ResumeTiming();
        race.View.Show(&Longest());
        race.App.Frames();
    }
}
BENCHMARK(OpeningRace)->Unit(benchmark::kMillisecond);

/// All but OpenGL itself; should stay below 2 ms.
void RaceFrameWithoutDrawing(benchmark::State& state) {
    Race race(EngineVisualQuality::High);
    race.View.ViewCamera()->Target = nullptr;
    for (auto _ : state) {
        race.Drive();
        race.View.Advance(1.0f / 60);
        race.View.ViewCamera()->Render();
    }
}
BENCHMARK(RaceFrameWithoutDrawing)->Unit(benchmark::kMillisecond);

/// 1280 x 720 by the processor alone, 0 at low quality; that should stay below 50 ms.
void RaceFrame(benchmark::State& state, const char* layout) {
    Race race(static_cast<EngineVisualQuality>(state.range(0)), Runtime::TrackLayout::ById(layout));
    for (auto _ : state) {
        race.Drive();
        race.View.Advance(1.0f / 60);
        race.View.ViewCamera()->Render();
        glFinish();
    }
    state.counters["triangles"] = race.View.ViewCamera()->Counts().Triangles;
}
/// With the window's own part: the race covers all of it.
void RaceInWindow(benchmark::State& state) {
    Race race(static_cast<EngineVisualQuality>(state.range(0)), Runtime::TrackLayout::ById("mixed"));
    auto& picture = race.App.Panel.Root().Make<Platform::Image>("race-screen__view");
    for (const Platform::StyleProperty side : {Platform::StyleProperty::Width, Platform::StyleProperty::Height})
        picture.Set(side, Platform::Percent(100));
    picture.SetTexture(race.View.TargetTexture());
    for (auto _ : state) {
        race.Drive();
        race.App.Frames();
        glFinish();
    }
}
BENCHMARK(RaceInWindow)->Arg(0)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

BENCHMARK_CAPTURE(RaceFrame, Circuit, "mixed")
    ->Arg(0)
    ->Arg(2)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(RaceFrame, EndlessRoad, "endless")
    ->Arg(0)
    ->Arg(2)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
