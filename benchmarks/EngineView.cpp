#include "visuals/engine/EngineView.h"

#include <GLES3/gl3.h>
#include <benchmark/benchmark.h>

#include "harness/TestApp.h"
#include "physics/values/JsonText.h"
#include "visuals/engine/model/EngineModelBuilder.h"

using namespace Torvane;
using namespace Torvane::Visuals;

namespace {

EngineVisualSpec Spec(const char* profile) {
    return EngineVisualSpec::FromParts(Physics::JsonReader::Parse(profile, false), {}, {});
}

constexpr const char* V8 = R"({"layout":"v8","cylinders":8,"turbo":true,"turboCount":2})";

void BuildEngineModel(benchmark::State& state, const char* profile) {
    const EngineVisualSpec spec = Spec(profile);
    for (auto _ : state) benchmark::DoNotOptimize(EngineModelBuilder::Build(spec, 1));
}
// Promised: below 60 ms, and below 25 ms.
BENCHMARK_CAPTURE(BuildEngineModel, w16, R"({"layout":"w16","cylinders":16,"turbo":true,"turboCount":4})")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BuildEngineModel, inlineFour, R"({"layout":"inline","cylinders":4})")->Unit(benchmark::kMillisecond);

// Promised: below 0.15 ms.
void PoseEngine(benchmark::State& state) {
    TestApp app;
    EngineRenderer renderer(EngineVisualAssets::LoadDefault());
    renderer.SetModel(EngineModelBuilder::Build(Spec(V8), 1));
    EnginePose pose;
    pose.Bind(renderer.Model()->Spec);
    // Without a target the camera only forgets what was submitted.
    Platform::Camera camera("benchmark");
    camera.BeginRendering.Add([&](Platform::Camera& c) { renderer.Draw(c); });
    double degrees = 0;
    for (auto _ : state) {
        pose.Idle(degrees += 7);
        renderer.Update(pose, 1 / 60.0f, {3.2f, 8.5f, -10});
        camera.Render();
    }
}
BENCHMARK(PoseEngine)->Unit(benchmark::kMillisecond);

// Promised for the lowest quality on the processor alone: below 100 ms. The CPU time is that of all threads.
void DrawEngine(benchmark::State& state, EngineVisualQuality quality) {
    TestApp app;
    auto& view = app.App.Add<EngineView>();
    app.Frames(1);
    view.SetQuality(quality);
    view.SetSpec(Spec(V8));
    view.SetViewportSize(960, 600);
    for (auto _ : state) {
        // A still engine would not be drawn again.
        view.Rotate({0.1f, 0});
        app.Frames(1);
        glFinish();
    }
}
BENCHMARK_CAPTURE(DrawEngine, low, EngineVisualQuality::Low)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawEngine, medium, EngineVisualQuality::Medium)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawEngine, high, EngineVisualQuality::High)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
