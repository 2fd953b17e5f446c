#pragma once

#include <initializer_list>
#include <string>

#include "tuning/model/TuningModel.h"

namespace Torvane::Tuning {

/// One thing that endangers the engine, with what would cure it.
struct RiskFinding {
    Text Code;
    bool Critical = false;
    Text Label;
    std::string CurrentValue;
    std::string SuggestedTarget;
    JsonValue EnginePatch;   ///< values of the engine's build
    JsonValue VehiclePatch;  ///< values of vehicle and gearbox
    std::vector<Text> Alternatives;
};
JsonValue RiskIssue(const RiskFinding& issue);

/// What an assessment measures, at the redline and full throttle.
struct RiskInputs {
    JsonValue Profile;
    const EngineBuild& Build;
    ReinforcementScaleSet Scales;
    double Redline = 0;  ///< rpm
    double Compression = 0;
    double MapKpa = 0;   ///< absolute
    double PowerPs = 0;  ///< that the structure carries
};

void AddDieselRiskIssues(const JsonValue& issues, const TuningModel& model, const RiskInputs& in);

}  // namespace Torvane::Tuning
