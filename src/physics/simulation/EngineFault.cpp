#include "physics/simulation/EngineFault.h"

#include "physics/simulation/EnumNames.h"

namespace Torvane::Physics {

namespace {

constexpr std::array<Text, 5> Ids = {"turbo-leak", "intake-block", "misfire", "fuel-starve", "clutch-slip"};

}  // namespace

EngineFault ParseFault(std::string_view id) { return ParseName<EngineFault>(Ids, id); }

double FaultTorqueFactor(EngineFault fault, double rpmFraction) {
    switch (fault) {
        case EngineFault::TurboLeak:
        case EngineFault::FuelStarve: return 1 - 0.3 * rpmFraction;
        case EngineFault::ClutchSlip: return 0.68;
        case EngineFault::Misfire: return 0.76;
        case EngineFault::IntakeBlock: return 1 - 0.32 * rpmFraction;
        default: return 1;
    }
}

}  // namespace Torvane::Physics
