#include "physics/simulation/BuildEdits.h"

#include <cmath>

#include "physics/simulation/SimulationConfig.h"
#include "physics/values/JsMath.h"

namespace Torvane::Physics {

using JsMath::Max;

namespace {

double MixtureAndTimingC(const EngineBuildConfig& build) {
    return 95 * std::fabs(build.Lambda - 0.88) + 4 * Max(0, -build.IgnitionBiasDeg);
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
            .Intercooling = IntercoolingFactor(now) / IntercoolingFactor(factory)};
}

}  // namespace Torvane::Physics
