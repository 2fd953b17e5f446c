#pragma once

#include <string>
#include <vector>

#include "physics/simulation/EngineOutput.h"
#include "tuning/model/OutputEstimate.h"

namespace Torvane::Tuning {

/// One thing that endangers the engine, with what would cure it.
struct RiskIssue {
    Text Code;
    bool Critical = false;
    Text Label;
    std::string CurrentValue;
    std::string SuggestedTarget;
    JsonValue EnginePatch;   ///< values of the engine's build
    JsonValue VehiclePatch;  ///< values of vehicle and gearbox
    std::vector<Text> Alternatives;

    JsonValue ToJson() const;
};

/// What an assessment measures, at the redline and full throttle.
struct RiskInputs {
    JsonValue Profile;
    EngineBuild Build;
    ReinforcementScaleSet Scales;
    EstimatedOutput Output;
    double Redline = 0;      ///< rpm
    double PistonSpeed = 0;  ///< mean, m/s
    double Compression = 0;
    double ChargeCompression = 0;  ///< compression ratio × absolute boost in bar
    double LeanExcess = 0;         ///< how far the mixture is leaner than the exhaust bears
    double FuelMargin = 0;         ///< octane that is left
    double CoolingMargin = 0;

    double BoostBar() const { return Physics::JsMath::Max(0, (Output.MapKpa - Physics::AtmosphereKpa) / 100); }
};

/// How issues write a temperature.
std::string Celsius(double value);

void AppDieselRiskIssues(std::vector<RiskIssue>& issues, const TuningModel& model, const RiskInputs& in);

}  // namespace Torvane::Tuning
