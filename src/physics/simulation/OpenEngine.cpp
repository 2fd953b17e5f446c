#include "physics/simulation/OpenEngine.h"

#include "physics/simulation/AppBehaviorConfig.h"
#include "physics/simulation/EngineOutput.h"
#include "physics/simulation/Induction.h"
#include "physics/simulation/TuningRealism.h"
#include "physics/values/JsMath.h"

namespace Torvane::Physics {

EngineTorque OpenEngine::At(const OperatingPoint& point, std::optional<double> knownIntakeK) const {
    const auto& [rpm, fraction, throttle, mapKpa] = point;
    const double rise =
        AppTuningRealism::RawChargeRiseK(Induction.Turbo, Induction.Supercharger.has_value(), throttle, mapKpa - AtmosphereKpa);
    const double intakeK = knownIntakeK.value_or(AppTuningRealism::ChargeTempK(rise, IntercoolerEfficiency));
    CustomEngineInput input = Measures;
    input.Rpm = rpm;
    input.ThrottleArea = throttle;
    input.MapKpa = mapKpa;
    input.IntakeTempK = intakeK;
    input.SuperchargerLossNm = SuperchargerParasiticTorque(Induction, fraction, throttle, false);
    const CustomEngineOutput output = CalculateCustomEngineOutput(input);
    EngineTorque engine = {output.TorqueNm, output.AirKgS, output.EgtC, {}};
    if (Calibration) engine.TorqueNm *= AppBehaviorConfig::OpenCalibrationFactor(*Calibration, fraction);
    if (OctaneDeficit) {
        const auto [factor, knockDeg] =
            AppTuningRealism::OpenFactor(Measures.Lambda, Measures.IgnitionBiasDeg, *OctaneDeficit, mapKpa, intakeK, fraction,
                                         Induction.Turbo ? TurboSize : JsMath::NaN);
        engine.TorqueNm *= factor;
        engine.KnockDeg = knockDeg;
    }
    return engine;
}

}  // namespace Torvane::Physics
