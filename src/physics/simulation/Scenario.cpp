#include "physics/simulation/Scenario.h"

#include <exception>

#include "physics/simulation/Simulation.h"
#include "physics/values/Js.h"

namespace Torvane::Physics {

namespace {

JsonValue WithTextsForNonFinite(const JsonValue& value) {
    if (value.IsNumber() && !JsMath::IsFinite(value.Number())) return JsMath::NumberToString(value.Number());
    if (value.IsArray()) {
        const JsonValue array = JsonValue::NewArray();
        for (const JsonValue& item : value.Items()) array.Add(WithTextsForNonFinite(item));
        return array;
    }
    if (value.IsObject()) {
        const JsonValue object = JsonValue::NewObject();
        for (const auto& [key, member] : value.Properties()) object.Set(key, WithTextsForNonFinite(member));
        return object;
    }
    return value;
}

void PlayEntry(Simulation& simulation, const JsonValue& entry) {
    if (const JsonValue patch = entry["configure"]) simulation.Configure(patch);
    if (const JsonValue controls = entry["controls"]) simulation.SetControls(controls);
    if (const JsonValue command = entry["command"]) simulation.Command(command);
    const double dt = J::NOpt(entry, "dt").value_or(1.0 / 240);
    const double count = J::NOpt(entry, "n").value_or(0);
    for (int i = 0; i < count; ++i) simulation.Step(dt);
}

}  // namespace

void PlayScenario(const JsonValue& scenario, const std::function<void(const JsonValue&)>& answer) {
    const auto say = [&answer](int at, const Text& kind, const JsonValue& value) {
        const JsonValue line = JsonValue::NewObject();
        answer(line.Set("at", at).Set(kind, WithTextsForNonFinite(value)));
    };

    Simulation simulation(scenario["config"], scenario["controls"], scenario["initialState"], J::N(scenario, "now"));
    say(-1, "events", simulation.DrainEvents());
    int at = 0;
    for (const JsonValue& entry : scenario["steps"].Items()) {
        try {
            PlayEntry(simulation, entry);
        } catch (const std::exception& error) {
            say(at, "error", error.what());
        }
        say(at, "events", simulation.DrainEvents());
        if (entry["snapshot"].Truthy()) say(at, "snapshot", simulation.Snapshot());
        if (entry["app"].Truthy()) say(at, "app", simulation.LayerState());
        ++at;
    }
}

}  // namespace Torvane::Physics
