#include "visuals/engine/EngineViewPerformance.h"

#include <algorithm>
#include <cstdio>

#include "base/AllocatedBytes.h"
#include "platform/app/Application.h"
#include "platform/system/Files.h"
#include "platform/system/Log.h"
#include "runtime/SimulationBridge.h"

namespace Torvane::Visuals {

namespace {

constexpr const char* Measured[] = {"v8", "w16", "custom", "rotary"};
constexpr int MeasuredFrames = 180;
// In seconds
constexpr double LongestStart = 4, SettlingTime = 2.5, LongestMeasurement = 15, Patience = 60;

}  // namespace

void EngineViewPerformance::Started() {
    _report =
        "performance: engine view, viewport 1600x1000, cut-away, engine revving (throttle 55 %), real threaded simulation\n";
}

void EngineViewPerformance::Enter(Phase phase) {
    _phase = phase;
    _seconds = 0;
}

void EngineViewPerformance::Update(float seconds) {
    _view.SetViewportSize(1600, 1000);
    _seconds += seconds;
    if (_seconds > Patience) {
        Platform::Log::Error("EngineView perf: no progress for a minute, given up");
        Platform::Application::Current()->Quit();
        return;
    }
    Runtime::SimulationBridge* bridge = _runner.Bridge();
    if (!bridge || !bridge->Initialized()) return;
    switch (_phase) {
        case Phase::SetUp: SetUp(); break;
        case Phase::Starting:
            if (bridge->EngineState() != "catching" && bridge->EngineState() != "on" && _seconds <= LongestStart) break;
            bridge->ReleaseStartHold();
            bridge->SetControlValue("throttle", 55);
            bridge->SetPressed(true);
            Enter(Phase::Settling);
            break;
        case Phase::Settling:
            if (_seconds <= SettlingTime) break;
            _sums = {};
            _allocatedBefore = AllocatedBytes();
            Enter(Phase::Measuring);
            break;
        case Phase::Measuring: Measure(); break;
    }
}

void EngineViewPerformance::SetUp() {
    Runtime::SimulationBridge& bridge = *_runner.Bridge();
    if (bridge.EngineState() != "off") {
        bridge.SetPressed(false);
        bridge.StopEngine();
        return;
    }
    if (_engine == std::size(Measured)) {
        if (_tier == EngineVisualQuality::Low) {
            Finish();
            return;
        }
        _tier = EngineVisualQuality::Low;
        _engine = 0;
        _report += "low tier:\n";
    }
    _view.SetQuality(_tier);
    _view.SetMode(EngineViewMode::Cutaway, true);
    _view.SetView(EngineViewAngle::Iso, true);
    if (bridge.Model.State.EngineType != Measured[_engine]) {
        bridge.Model.SelectEngine(Measured[_engine]);
        bridge.ConfigureNow();
    }
    _view.RefreshModel();
    bridge.BeginStartHold(true);
    Enter(Phase::Starting);
}

void EngineViewPerformance::Measure() {
    const std::int64_t allocated = AllocatedBytes();
    if (const Platform::RenderCounts counts = _view.Counts(); counts.DrawCalls > 0) {
        ++_sums.Frames;
        _sums.DrawCalls += counts.DrawCalls;
        _sums.Batches += counts.Batches;
        _sums.ShaderChanges += counts.ShaderChanges;
        _sums.Triangles += counts.Triangles;
        _sums.Allocated += allocated - _allocatedBefore;
        _sums.MostDrawCalls = std::max(_sums.MostDrawCalls, counts.DrawCalls);
        _sums.MostShadowCasters = std::max(_sums.MostShadowCasters, counts.ShadowCasters);
        const double update = _view.Stats().UpdateMs;
        _sums.UpdateMs += update;
        _sums.LongestUpdateMs = std::max(_sums.LongestUpdateMs, update);
    }
    if (_sums.Frames >= MeasuredFrames || _seconds > LongestMeasurement) {
        AddLine();
        ++_engine;
        Enter(Phase::SetUp);
    }
    _allocatedBefore = AllocatedBytes();
}

void EngineViewPerformance::AddLine() {
    const double frames = std::max(1, _sums.Frames);
    const auto mean = [&](std::int64_t sum) { return static_cast<double>(sum) / frames; };
    char line[400];
    std::snprintf(line, sizeof line,
                  "  %-7s [%s] frames %d  draw calls avg %.1f max %d  batches %.1f  shader changes %.1f  shadow casters %d  "
                  "triangles %.0f  view CPU avg %.3f ms max %.3f ms  frame allocations avg %.0f B  rpm %.0f\n",
                  Measured[_engine], _tier == EngineVisualQuality::High ? "High" : "Low", _sums.Frames, mean(_sums.DrawCalls),
                  _sums.MostDrawCalls, mean(_sums.Batches), mean(_sums.ShaderChanges), _sums.MostShadowCasters,
                  mean(_sums.Triangles), _sums.UpdateMs / frames, _sums.LongestUpdateMs, mean(_sums.Allocated),
                  _runner.Frame() ? _runner.Frame()->Rpm : 0.0);
    _report += line;
}

void EngineViewPerformance::Finish() {
    // Where the file can't be written, the log has the report.
    Platform::Log::Info("EngineView perf:\n" + _report);
    Platform::Application::Current()->Quit();
    Platform::Files::WriteText(_file, _report);
    _succeeded = true;
}

}  // namespace Torvane::Visuals
