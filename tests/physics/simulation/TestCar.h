#pragma once

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <vector>

#include "physics/simulation/Simulation.h"
#include "physics/values/Js.h"
#include "physics/values/JsonText.h"

namespace Torvane::Physics {

inline JsonValue Json(std::string_view text) { return JsonReader::Parse(text, true); }

/// A plain four-cylinder car that shifts by hand, with every finer model on.
inline JsonValue TestConfig() {
    return Json(R"({
        "profile": {"id": "t4", "label": "T4", "fuel": "gasoline", "cylinders": 4, "baseVe": 0.94,
            "firing": [{"cyl": 1, "bank": "A", "bankIndex": 0, "deg": 0, "phase": 0},
                       {"cyl": 3, "bank": "A", "bankIndex": 0, "deg": 180, "phase": 0.25},
                       {"cyl": 4, "bank": "A", "bankIndex": 0, "deg": 360, "phase": 0.5},
                       {"cyl": 2, "bank": "A", "bankIndex": 0, "deg": 540, "phase": 0.75}],
            "defaultIdle": 850, "defaultRedline": 7000, "flowReference": 0.13, "pulseReference": 4e-5,
            "startHoldMs": 385, "crankRpm": 210, "startFlareRpm": 1300, "stockGeometry": {"compressionRatio": 10}},
        "engineBuild": {"cylinders": 4, "fuelHeatingValueMjKg": 43},
        "factoryEngineBuild": {"cylinders": 4, "fuelHeatingValueMjKg": 43},
        "geometry": {"boreMm": 86, "strokeMm": 86, "physicalDisplacementL": 2, "synthesisDisplacementL": 2, "compressionRatio": 10,
            "inertiaScale": 1, "pumpScale": 1, "redlineFactor": 1, "strokeRatio": 1, "boreRatio": 1, "torqueScale": 1, "thermalScale": 1},
        "induction": {"mode": "na", "sourceMode": "na", "stock": true, "maxMapKpa": 101.3},
        "transmission": {"label": "五速手动", "ratios": [0, 3.5, 2.1, 1.4, 1, 0.8], "finalDrive": 4, "tireCircumferenceM": 2,
            "massKg": 1500, "maxTorqueNm": 200, "dragArea": 0.7},
        "driveline": {"hz": 6, "zeta": 0.35, "maxTwist": 0.12, "lash": 0.02, "driveRpm": 60, "shockRpm": 40, "force": 0.04},
        "road": {"id": "smooth", "load": 0.5, "rolling": 1, "aero": 1, "traction": 1, "grade": 0, "noise": 1},
        "header": {"id": "stock", "runnerM": 0.5, "runnerVariance": 0.085, "tempScale": 1, "output": 1},
        "exhaust": {"kind": "stock", "lengthScale": 1, "pops": 1},
        "reinforcement": {"piston": 1, "connectingRod": 1, "crankshaft": 1, "block": 1, "valvetrain": 1, "coolingSystem": 1,
            "fuelSystem": 1, "inductionSystem": 1},
        "componentMaterials": {"piston": "oem", "seal": "oem", "bearing": "oem"},
        "componentMaterialProfiles": {"piston": {"oem": {"life": 1, "thermal": 1, "knock": 1, "overRev": 1}},
            "seal": {"oem": {"life": 1, "thermal": 1, "knock": 1, "overRev": 1}},
            "bearing": {"oem": {"life": 1, "thermal": 1, "knock": 1, "overRev": 1}}},
        "durabilityMode": {"targetSeconds": 60, "wearScale": 1},
        "automaticTransmission": {"mode": "manual"},
        "appBehavior": {"sportLimiter": true, "dragAutoLift": true, "shiftSchedule": true, "thermostat": true, "engineBraking": true,
            "tractionLimit": true, "powerShift": true, "launchSlip": true, "exhaustTemp": true, "bsfcFuel": true, "abuseWear": true,
            "physicalFaults": true, "dieselModel": true, "downshiftAfterfire": true, "brakes": true, "tuningRealism": {}}
    })");
}

/// The message that enters a circuit of one-metre samples with walls 24.5 m from its centre line.
inline JsonValue TestTrack(std::size_t count, double curvature, bool endless) {
    const JsonValue enter = Json(R"({"type": "app-track-enter", "stepM": 1})");
    const JsonValue x = Js::Arr(), y = Js::Arr(), heading = Js::Arr(), bend = Js::Arr(), reach = Js::Arr(), gravel = Js::Arr();
    double px = 0, py = 0, angle = 0;
    for (std::size_t i = 0; i < count; ++i) {
        x.Add(px);
        y.Add(py);
        heading.Add(angle);
        bend.Add(curvature);
        reach.Add(24.5);
        gravel.Add(0);
        px += std::cos(angle + curvature / 2);
        py += std::sin(angle + curvature / 2);
        angle += curvature;
    }
    enter.Set("x", x).Set("y", y).Set("heading", heading).Set("curvature", bend).Set("endless", endless);
    enter.Set("reachLeft", reach).Set("reachRight", reach).Set("gravelLeft", gravel).Set("gravelRight", gravel);
    return enter;
}

/// The messages to the user among these events, one a line.
inline std::string MessagesIn(const std::vector<SimEvent>& events) {
    std::string messages;
    for (const SimEvent& event : events)
        if (event.Type == SimEventType::Status) messages += event.Message.Str() + "\n";
    return messages;
}

/// A simulation with its events and the owner's side of the engine's start and stop.
class TestCar {
public:
    static constexpr double Dt = 1.0 / 240;

    explicit TestCar(const JsonValue& config = TestConfig(), const JsonValue& controls = Js::Obj(),
                     const JsonValue& initialState = Js::Obj())
        : Sim(config, controls, initialState, 0) {}

    void Run(double seconds) {
        for (double end = Sim.SimTime() + seconds * 1000 - 0.001; Sim.SimTime() < end;) Sim.Step(Dt);
        Sim.DrainEvents(Events);
    }
    void Command(std::string_view json) {
        Sim.Command(Json(json));
        Sim.DrainEvents(Events);
    }
    void Set(std::string_view json) { Sim.SetControls(Json(json)); }
    void Start() {
        Command(R"("start")");
        Run(4);
    }

    std::vector<SimEvent> Of(SimEventType type) const {
        std::vector<SimEvent> found;
        std::ranges::copy_if(Events, std::back_inserter(found), [&](const SimEvent& e) { return e.Type == type; });
        return found;
    }
    /// The messages to the user since the last call, one a line.
    std::string Statuses() {
        const std::string messages = MessagesIn(Events);
        Events.clear();
        return messages;
    }

    Simulation Sim;
    std::vector<SimEvent> Events;
};

}  // namespace Torvane::Physics
