#include "physics/simulation/BuildEdits.h"

#include "physics/simulation/SimulationConfig.h"
#include "physics/simulation/TorqueModel.h"
#include "physics/simulation/TuningRealism.h"
#include "physics/values/JsMath.h"

namespace Torvane::Physics {

using JsMath::Max;

namespace {

double MixtureAndTimingC(const EngineBuildConfig& build) {
    return MixtureHeatC(build.Lambda) + LateIgnitionHeatC(build.IgnitionBiasDeg);
}

/// Fuel for the same power: what is injected for a richer mixture hardly burns.
double DieselFuelFor(const EngineBuildConfig& build) {
    return 1 / (build.Lambda * AppTuningRealism::MixtureEfficiency(build.Lambda));
}

}  // namespace

double IntercoolingFactor(const EngineBuildConfig& build) { return 1 + 2.4 * Max(0, build.IntercoolerEfficiency); }

BuildEdits BuildEdits::Of(const ProfileConfig& profile, const EngineBuildConfig& now, const EngineBuildConfig& factory) {
    if (!profile.OpenTuned) return {};
    if (!profile.FactoryBuilt) return {.Intercooling = IntercoolingFactor(now)};
    return {.Lambda = now.Lambda - factory.Lambda,
            .AdvanceDeg = now.IgnitionBiasDeg - factory.IgnitionBiasDeg,
            .ExhaustC = MixtureAndTimingC(now) - MixtureAndTimingC(factory),
            .Fill = now.VolumetricEfficiency / factory.VolumetricEfficiency,
            .Intercooling = IntercoolingFactor(now) / IntercoolingFactor(factory),
            .DieselFuel = DieselFuelFor(now) / DieselFuelFor(factory)};
}

}  // namespace Torvane::Physics
