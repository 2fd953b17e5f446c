#include "physics/simulation/Simulation.h"

#include <benchmark/benchmark.h>

#include <fstream>
#include <iterator>

#include "physics/values/JsonText.h"

using namespace Torvane::Physics;

namespace {

/// The engine of a reference run with everything on that costs time.
JsonValue Scenario(const std::string& run) {
    std::ifstream file(TORVANE_TESTS "/physics/simulation/reference/" + run + ".json");
    const std::string text((std::istreambuf_iterator<char>(file)), {});
    const JsonValue scenario = JsonReader::Parse(text, true);
    scenario["config"].Set("lifetimeSimulationEnabled", true);
    return scenario;
}

/// One minute at 240 steps a second, driven in gear with the events drained. Promised: 60 ms for eight cylinders,
/// 200 ms for 32.
void SimulatedMinute(benchmark::State& state, const std::string& run) {
    const JsonValue scenario = Scenario(run);
    std::vector<SimEvent> events;
    for (auto _ : state) {
        state.PauseTiming();
        Simulation simulation(scenario["config"], scenario["controls"], JsonValue(), 0);
        simulation.Command("start");
        for (int i = 0; i < 960; ++i) simulation.Step(1.0 / 240);
        simulation.SetControls(JsonReader::Parse(R"({"throttle": 60})", false));
        simulation.Command(JsonReader::Parse(R"({"type": "set-gear", "gear": 1})", false));
        state.ResumeTiming();
        for (int i = 0; i < 14400; ++i) {
            simulation.Step(1.0 / 240);
            events.clear();
            simulation.DrainEvents(events);
        }
        if (simulation.EngineState() != "on") state.SkipWithError("the engine stopped");
    }
}
BENCHMARK_CAPTURE(SimulatedMinute, EightCylinders, "neutral-revs")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SimulatedMinute, ThirtyTwoCylinders, "thirty-two-cylinders")->Unit(benchmark::kMillisecond);

}  // namespace
