#include <benchmark/benchmark.h>

#include <filesystem>

#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "runtime/SimulationBridge.h"
#include "runtime/SimulationHost.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "ui/session/TuneSession.h"
#include "ui/session/TuneStorage.h"

using namespace Torvane;
using namespace Torvane::UI;

namespace {

/// The tune of an app whose simulation has not started, with twenty named saves.
struct SavedTunes {
    std::filesystem::path Folder = std::filesystem::temp_directory_path() / "torvane-benchmark-saves";
    std::unique_ptr<const Tuning::TuningCatalog> Catalog = Load();
    Tuning::TuningModel Model = Tuning::TuningModel::CreateDefault(*Catalog);
    Runtime::SimulationHost Host{std::make_shared<Runtime::ManualClock>(), {.UseThread = false}};
    Runtime::SimulationBridge Bridge{Model, Host};
    DriveController Drive{Bridge};
    TuneStorage Storage;
    TuneSession Session{Drive, Storage};

    SavedTunes() {
        Session.SetBuildValue("boreMm", 85);
        for (int i = 0; i < 20; ++i) Session.SavePreset(std::to_string(i));
    }
    ~SavedTunes() {
        std::filesystem::remove_all(Folder);
        TuneStorage::RootOverride.clear();
    }

    std::unique_ptr<const Tuning::TuningCatalog> Load() const {
        TuneStorage::RootOverride = Folder;
        const auto read = [](const Text& name) { return Platform::Files::ReadText(Platform::Folders::Data() / name.View()); };
        return Tuning::TuningCatalog::Load(read(Tuning::TuningCatalog::TablesFile), read(Tuning::TuningCatalog::LibraryFile),
                                           Tuning::TuningAppBehavior::App());
    }
};

// It happens between two displayed frames, so it should stay below 16 ms.
void SaveWorkingTune(benchmark::State& state) {
    SavedTunes saved;
    for (auto _ : state) benchmark::DoNotOptimize(saved.Session.SaveDraftNow());
}
BENCHMARK(SaveWorkingTune)->Unit(benchmark::kMillisecond);

// Part of the launch.
void ReadStoredTunes(benchmark::State& state) {
    SavedTunes saved;
    for (auto _ : state) {
        TuneStorage storage;
        benchmark::DoNotOptimize(storage.ReadDraft());
    }
}
BENCHMARK(ReadStoredTunes)->Unit(benchmark::kMillisecond);

void RestoreWorkingTune(benchmark::State& state) {
    SavedTunes saved;
    for (auto _ : state) benchmark::DoNotOptimize(saved.Session.RestoreDraftBeforeStart());
}
BENCHMARK(RestoreWorkingTune)->Unit(benchmark::kMillisecond);

void ReadBackup(benchmark::State& state) {
    SavedTunes saved;
    const std::string text = saved.Session.BuildBackupText();
    for (auto _ : state) benchmark::DoNotOptimize(TuneStorage::ParseBackup(text));
    state.counters["MB"] = static_cast<double>(text.size()) / 1e6;
}
BENCHMARK(ReadBackup)->Unit(benchmark::kMillisecond);

}  // namespace
