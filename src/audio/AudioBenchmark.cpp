#include "audio/AudioBenchmark.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "audio/SimulatedDrive.h"
#include "base/AllocatedBytes.h"
#include "physics/values/Js.h"

namespace Torvane::Audio {

using Physics::JsonValue;

namespace {

/// The sound settles first.
constexpr double MeasuredFrom = 1.5;

}  // namespace

std::string AudioBenchmark::Result::ToString() const {
    std::array<char, 320> text;
    std::snprintf(text.data(), text.size(),
                  "%.80s: %.2f%% of one core (%.3f ms mean / %.3f ms peak per %d-frame block at %d Hz, %.0f s audio, %lld B "
                  "allocated in render)",
                  Engine.c_str(), CpuPercent(), MeanBlockMs(), PeakBlockMs, BlockSize, SampleRate, AudioSeconds,
                  static_cast<long long>(Allocated));
    return text.data();
}

AudioBenchmark::Result AudioBenchmark::Run(EngineSoundEngine& engine, const JsonValue& config, const JsonValue& controls,
                                           double seconds, int blockSize, int channels) {
    const JsonValue ownConfig = config.DeepClone();
    const JsonValue behavior = JsonValue::NewObject();
    behavior.Set("sportLimiter", true);
    ownConfig.Set("appBehavior", behavior);
    SimulatedDrive drive(engine, ownConfig, controls ? controls.DeepClone() : JsonValue::NewObject(), blockSize);

    Result result{.SampleRate = engine.SampleRate, .BlockSize = blockSize};
    const JsonValue id = config["profile"]["id"];
    result.Engine = id ? Physics::Js::ToStr(id).Str() : "?";
    std::vector<float> block(static_cast<std::size_t>(blockSize) * channels);
    drive.OnBlock = [&] {
        const std::int64_t before = AllocatedBytes();
        engine.Render(block, channels);
        result.Allocated += AllocatedBytes() - before;
        if (drive.Time() <= MeasuredFrom) return;
        const double ms = engine.Stats.LastRenderMs;
        result.RenderMs += ms;
        result.PeakBlockMs = std::max(result.PeakBlockMs, ms);
        result.Blocks++;
    };

    // Cranks, settles, goes to the limiter, then lifts and revs again and again.
    struct Phase {
        double Seconds;
        std::function<void()> Then;
    };
    const auto throttle = [&drive](double value) { return [&drive, value] { drive.SetThrottle(value); }; };
    const std::array<Phase, 5> phases = {Phase{0.9, [&] { drive.Command("release-start"); }}, Phase{2, throttle(100)},
                                         Phase{2.5, throttle(0)}, Phase{2, throttle(100)}, Phase{1.2, throttle(0)}};
    drive.Command("start");
    std::size_t phase = 0;
    for (double since = 0; drive.Time() < seconds; drive.Step()) {
        if (drive.Time() - since < phases[phase].Seconds) continue;
        since = drive.Time();
        phases[phase].Then();
        phase = phase + 1 < phases.size() ? phase + 1 : 3;
    }
    result.AudioSeconds = static_cast<double>(blockSize) / result.SampleRate * result.Blocks;
    return result;
}

}  // namespace Torvane::Audio
