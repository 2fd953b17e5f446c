#include <benchmark/benchmark.h>

#include <filesystem>

#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "platform/ui/PanelPainter.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "ui/kit/Modal.h"
#include "ui/kit/NeutralNames.h"
#include "ui/session/DriveController.h"
#include "ui/session/TuneSession.h"
#include "ui/session/pages/GarageDialog.h"
#include "ui/session/pages/WorkshopPage.h"
#include "ui/shell/Styles.h"

using namespace Torvane;
using namespace Torvane::UI;

namespace {

std::unique_ptr<const Tuning::TuningCatalog> LoadCatalogue() {
    const auto read = [](const Text& name) { return Platform::Files::ReadText(Platform::Folders::Data() / name.View()); };
    return Tuning::TuningCatalog::Load(read(Tuning::TuningCatalog::TablesFile), read(Tuning::TuningCatalog::LibraryFile),
                                       Tuning::TuningAppBehavior::App());
}

std::filesystem::path EmptyFolder() {
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "torvane-benchmarks";
    std::filesystem::remove_all(folder);
    return TuneStorage::RootOverride = folder;
}

/// The workshop on a screen of a desktop, up to the graphics device, with a simulation that goes on frame by frame.
struct Workshop {
    std::unique_ptr<const Tuning::TuningCatalog> Catalog = LoadCatalogue();
    Tuning::TuningModel Model = Tuning::TuningModel::CreateDefault(*Catalog);
    std::shared_ptr<Runtime::ManualClock> Clock = std::make_shared<Runtime::ManualClock>();
    Runtime::SimulationHost Host{Clock, {.UseThread = false}};
    Runtime::SimulationBridge Bridge{Model, Host};
    DriveController Drive{Bridge};
    std::filesystem::path Folder = EmptyFolder();
    TuneStorage Storage;
    TuneSession Session{Drive, Storage};
    Platform::Panel Surface;
    Platform::PanelPainter Painter{Surface};
    WorkshopPage* Page = nullptr;
    ModalHost* Modals = nullptr;

    Workshop() {
        NeutralNames::Initialize(*Catalog);
        Surface.SetStyleSheet(LoadStyles());
        Surface.SetSize(1440, 900, 1);
        Surface.Root().AddClass("app-root");
        Surface.Root().AddClass("bp-desktop");
        auto& scroll = Surface.Root().Make<Platform::ScrollView>("app__scroll");
        Page = &scroll.Content().Make<WorkshopPage>(
            Drive, Session, [] {}, [](const std::shared_ptr<Modal>&) {});
        Modals = &Surface.Root().Make<ModalHost>();
        Bridge.Start();
        for (int i = 0; i < 60; ++i) Frame();
    }
    ~Workshop() { std::filesystem::remove_all(Folder); }

    void StartEngine() {
        Bridge.BeginStartHold(true);
        for (int i = 0; i < 600 && !Drive.IsOn(); ++i) Frame();
        Bridge.ReleaseStartHold();
        Frame();
    }
    void Simulate() {
        Clock->Advance(1000.0 / 60);
        Host.RunOnce();
        Bridge.Update();
    }
    void Show() {
        constexpr float Seconds = 1.0f / 60;
        Drive.Tick(Seconds);
        Session.Tick(Seconds);
        Page->Tick(Seconds);
        Surface.Update(Seconds);
        Painter.Update();
    }
    void Frame() {
        Simulate();
        Show();
    }
};

void GarageOpens(benchmark::State& state, bool firstTime) {
    Workshop workshop;
    std::unique_ptr<GarageDialog> garage;
    for (auto _ : state) {
        if (!garage || firstTime)
            garage = std::make_unique<GarageDialog>(workshop.Session, [](bool) {});
        else
            garage->Refresh();
        workshop.Modals->Open(garage->Dialog);
        workshop.Show();
        state.PauseTiming();
        garage->Dialog->Close();
        workshop.Show();
        state.ResumeTiming();
    }
}
// Promised: below 50 ms, with all cards made.
BENCHMARK_CAPTURE(GarageOpens, FirstTime, true)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(GarageOpens, Again, false)->Unit(benchmark::kMillisecond);

// Promised: below 16 ms.
void GarageScrolls(benchmark::State& state) {
    Workshop workshop;
    GarageDialog garage(workshop.Session, [](bool) {});
    workshop.Modals->Open(garage.Dialog);
    workshop.Show();
    auto& list = dynamic_cast<Platform::ScrollView&>(*garage.Dialog->Find("garage-grid-scroll"));
    float offset = 0;
    for (auto _ : state) {
        offset = offset < list.MaxOffset() ? offset + 30 : 0;
        list.SetOffset(offset);
        workshop.Show();
    }
}
BENCHMARK(GarageScrolls)->Unit(benchmark::kMillisecond);

void GarageFilters(benchmark::State& state) {
    Workshop workshop;
    GarageDialog garage(workshop.Session, [](bool) {});
    workshop.Modals->Open(garage.Dialog);
    workshop.Show();
    bool all = true;
    for (auto _ : state) {
        all = !all;
        garage.SetFilter(all ? "all" : "turbo");
        workshop.Show();
    }
}
BENCHMARK(GarageFilters)->Unit(benchmark::kMillisecond);

/// One step of a slider, up to the changed figures on the page.
void EditBore(benchmark::State& state, bool running) {
    Workshop workshop;
    if (running) workshop.StartEngine();
    workshop.Session.SetBuildValue("boreMm", 85);
    for (int i = 0; i < 60; ++i) workshop.Frame();
    double bore = 85;
    for (auto _ : state) {
        bore = bore < 90 ? bore + 0.5 : 84;
        workshop.Session.SetBuildValue("boreMm", bore);
        workshop.Show();
        state.PauseTiming();
        workshop.Simulate();
        state.ResumeTiming();
    }
}
// Promised: below 16 ms each, the draft's predicted curve, which some of the frames compute, below 10 ms.
BENCHMARK_CAPTURE(EditBore, EngineOff, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(EditBore, EngineRunning, true)->Unit(benchmark::kMillisecond);

}  // namespace
