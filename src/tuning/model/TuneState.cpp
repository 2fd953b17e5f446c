#include "tuning/model/TuneState.h"

#include "physics/values/Js.h"

namespace Torvane::Tuning {

JsonValue AcousticSettings::ToJson() const {
    return Js::Obj().Set("roadSurface", RoadSurface).Set("scene", Scene).Set("listener", Listener);
}

AcousticSettings AcousticSettings::FromJson(const JsonValue& o) {
    return {o["roadSurface"].String(), o["scene"].String(), o["listener"].String()};
}

JsonValue FaultChallenge::ToJson() const {
    return Js::Obj().Set("active", Active).Set("fault", Fault).Set("attempts", Attempts).Set("solved", Solved);
}

FaultChallenge FaultChallenge::FromJson(const JsonValue& o) {
    const JsonValue fault = o["fault"];
    return {
        .Active = o["active"].Bool(),
        .Fault = Js::IsNullish(fault) ? std::nullopt : std::optional(fault.String()),
        .Attempts = o["attempts"].Number(),
        .Solved = o["solved"].Bool(),
    };
}

TuneState TuneState::Clone() const {
    TuneState copy(*this);
    for (auto& [id, profile] : copy.EngineProfiles) profile = profile.DeepClone();
    copy.LastRiskAssessment = LastRiskAssessment.DeepClone();
    return copy;
}

}  // namespace Torvane::Tuning
