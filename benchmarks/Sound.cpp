#include <benchmark/benchmark.h>

#include "audio/AudioBenchmark.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "tuning/model/TuningModel.h"

using namespace Torvane;

namespace {

/// One second of stereo sound at 48 kHz while the engine is revved, on one core. Promised: 20 ms for every engine.
void SecondOfSound(benchmark::State& state, const Text& id) {
    const std::filesystem::path data = Platform::Folders::Data();
    const auto read = [&data](const Text& name) { return Platform::Files::ReadText(data / name.View()); };
    const auto catalog = Tuning::TuningCatalog::Load(read(Tuning::TuningCatalog::TablesFile),
                                                     read(Tuning::TuningCatalog::LibraryFile), Tuning::TuningAppBehavior::App());
    Tuning::TuningModel model = Tuning::TuningModel::CreateDefault(*catalog);
    if (id != model.State.EngineType) model.SelectEngine(id);
    Audio::EngineSoundEngine engine(48000);
    for (const Platform::Files::Entry& bank : Platform::Files::List(data / "banks"))
        engine.LoadBank(std::make_shared<const Audio::AudioBank>(
            Audio::AudioBank::Load(Platform::Files::ReadBytes(bank.Path), bank.Path.filename().string())));
    for (auto _ : state) {
        const auto result = Audio::AudioBenchmark::Run(engine, model.Configuration(), model.ReadControls(), 12, 1024, 2);
        state.SetIterationTime(result.RenderMs / result.AudioSeconds / 1000);
        state.counters["allocated bytes"] = static_cast<double>(result.Allocated);
    }
}

BENCHMARK_CAPTURE(SecondOfSound, v8, "v8")->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SecondOfSound, hellcat, "hellcat")->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SecondOfSound, v12, "v12")->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SecondOfSound, w16, "w16")->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SecondOfSound, cummins67, "cummins67")->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

}  // namespace
