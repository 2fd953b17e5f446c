#include <benchmark/benchmark.h>

#include "PageStand.h"
#include "ui/drive/DrivePage.h"
#include "ui/kit/Modal.h"
#include "ui/session/pages/GarageDialog.h"
#include "ui/session/pages/WorkshopPage.h"

using namespace Torvane;
using namespace Torvane::UI;

namespace {

struct Workshop : PageStand {
    ModalHost* Modals = nullptr;

    Workshop() {
        auto& page = Scroll->Content().Make<WorkshopPage>(
            Drive, Session, [] {}, [](const std::shared_ptr<Modal>&) {});
        TickPage = [&page](float seconds) { page.Tick(seconds); };
        Modals = &Surface.Root().Make<ModalHost>();
        Frames(60);
    }
};

/// With the engine running at full throttle in the last gear, where everything moves.
void DriveFrame(benchmark::State& state, float scroll) {
    PageStand stand;
    auto& page = stand.Scroll->Content().Make<DrivePage>(stand.Drive, &stand.Session);
    page.ApplyBreakpoint(Breakpoint::Desktop, false);
    stand.TickPage = [&](float seconds) { page.Tick(seconds, stand.Scroll->WorldBounds()); };
    stand.Scroll->Set(StyleProperty::Height, Percent(100));
    stand.StartEngine();
    stand.Drive.PointerThrottle(true);
    stand.Drive.SetThrottleFromPointer(100);
    stand.Scroll->SetOffset(scroll);
    stand.Frames(300);
    for (auto _ : state) {
        state.PauseTiming();
        stand.Simulate();
        state.ResumeTiming();
        stand.Show();
    }
}
// Promised: below 2 ms.
BENCHMARK_CAPTURE(DriveFrame, Cockpit, 0.0f)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DriveFrame, AllDials, 1200.0f)->Unit(benchmark::kMillisecond);

void GarageOpens(benchmark::State& state, bool firstTime) {
    Workshop workshop;
    std::unique_ptr<GarageDialog> garage;
    for (auto _ : state) {
        if (!garage || firstTime)
            garage = std::make_unique<GarageDialog>(workshop.Session, [](bool) {});
        else
            garage->Refresh();
        workshop.Modals->Open(garage->Modal);
        workshop.Show();
        state.PauseTiming();
        garage->Modal->Close();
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
    workshop.Modals->Open(garage.Modal);
    workshop.Show();
    auto& list = dynamic_cast<Platform::ScrollView&>(*garage.Modal->Find("garage-grid-scroll"));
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
    workshop.Modals->Open(garage.Modal);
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
    workshop.Frames(60);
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
