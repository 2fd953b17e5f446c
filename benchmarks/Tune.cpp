#include <benchmark/benchmark.h>

#include <fstream>
#include <iterator>

#include "physics/values/Js.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "tuning/model/TuningModel.h"

using namespace Torvane;
using namespace Torvane::Tuning;

namespace {

std::unique_ptr<const TuningCatalog> Load() {
    const auto read = [](const Text& name) {
        std::ifstream file(TORVANE_TESTS "/../data/" + name.Str(), std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    return TuningCatalog::Load(read(TuningCatalog::TablesFile), read(TuningCatalog::LibraryFile), TuningAppBehavior::App());
}

/// A tune of the delivered catalogue with an engine that the user has opened.
struct OpenedEngine {
    std::unique_ptr<const TuningCatalog> Catalog = Load();
    TuningModel Model = TuningModel::CreateDefault(*Catalog);
    OpenedEngine() { Model.ApplyEngineBuildPatch(Js::Obj().Set("boreMm", 84)); }
};

// Promised: below 150 ms.
void LoadCatalogueAndTune(benchmark::State& state) {
    for (auto _ : state) {
        const auto catalog = Load();
        benchmark::DoNotOptimize(TuningModel::CreateDefault(*catalog));
    }
}
BENCHMARK(LoadCatalogueAndTune)->Unit(benchmark::kMillisecond);

// Promised: below 2 ms.
void PowerCurve(benchmark::State& state) {
    const OpenedEngine opened;
    for (auto _ : state) benchmark::DoNotOptimize(opened.Model.BuildDynoCurve());
}
BENCHMARK(PowerCurve)->Unit(benchmark::kMillisecond);

// Promised: below 0.5 ms.
void EditBuildValue(benchmark::State& state) {
    OpenedEngine opened;
    double bore = 84;
    for (auto _ : state) {
        bore = bore == 84 ? 84.5 : 84;
        benchmark::DoNotOptimize(opened.Model.ApplyEngineBuildPatch(Js::Obj().Set("boreMm", bore)));
    }
}
BENCHMARK(EditBuildValue)->Unit(benchmark::kMillisecond);

// Promised: below 30 ms.
void CalibrationTable(benchmark::State& state) {
    OpenedEngine opened;
    int header = 0;
    for (auto _ : state) {
        // Tables are kept by the names of the pipes, so that a new name asks for a new table.
        opened.Model.State.HeaderLayoutSelect = std::to_string(++header);
        benchmark::DoNotOptimize(opened.Model.OpenCalibrationTable());
    }
}
BENCHMARK(CalibrationTable)->Unit(benchmark::kMillisecond);

}  // namespace
