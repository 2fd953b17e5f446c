#include "ui/session/SafeAdvice.h"

#include "physics/values/Js.h"
#include "runtime/SimulationBridge.h"
#include "runtime/UserRiskPolicy.h"
#include "tuning/model/TuningModel.h"
#include "ui/kit/TuningText.h"

namespace Torvane::UI {

using Physics::JsonValue;
using Tuning::TuningModel;
namespace Js = Physics::Js;

namespace {

/// One correction can bring the next risk to light.
constexpr int MostRounds = 20;

// bar; with less than the least a charger would be there for show only
constexpr double BoostStep = 0.05, LeastBoost = 0.1;

JsonValue RiskOf(const Runtime::SimulationBridge& bridge, TuningModel& tune) {
    const JsonValue risk = tune.EvaluateStartRisk();
    return TuningText::ApplicableRisk(bridge.RiskPolicy ? bridge.RiskPolicy->Filter(tune, risk) : risk, tune,
                                      tune.State.EngineType);
}

/// What the corrections make of the tune with this boost; missing when they don't make it safe.
JsonValue Corrected(const Runtime::SimulationBridge& bridge, std::optional<double> boostBar) {
    TuningModel trial(bridge.Model.Catalog, bridge.Model.State.Clone());
    const JsonValue engine = Js::Obj(), vehicle = Js::Obj();
    if (boostBar) trial.ApplyEngineBuildPatch(engine.Set("boostBar", *boostBar));
    JsonValue risk = RiskOf(bridge, trial);
    for (int round = 0; round < MostRounds && risk["issues"].Count() > 0; ++round) {
        for (const JsonValue& issue : risk["issues"].Items()) {
            Js::Assign(engine, issue["enginePatch"]);
            Js::Assign(vehicle, issue["vehiclePatch"]);
        }
        trial.ApplySafeRecommendations(risk);
        const JsonValue left = RiskOf(bridge, trial);
        if (trial.LastStatus || left["issues"].ToString() == risk["issues"].ToString()) return {};
        risk = left;
    }
    if (risk["issues"].Count() > 0) return {};
    return Js::Obj().Set("enginePatch", engine).Set("vehiclePatch", vehicle);
}

}  // namespace

JsonValue SafeAdvice(const Runtime::SimulationBridge& bridge) {
    if (bridge.Model.State.EngineState != "off") return {};
    if (const JsonValue advice = Corrected(bridge, {})) return advice;
    const Tuning::EngineBuild build = bridge.Model.BuildInEffect();
    if (build.Induction == "na") return {};
    // As much boost as the other corrections can make safe.
    for (int step = static_cast<int>(build.BoostBar / BoostStep); step * BoostStep >= LeastBoost; --step)
        if (const JsonValue advice = Corrected(bridge, step * BoostStep)) return advice;
    return {};
}

}  // namespace Torvane::UI
