#pragma once

#include <optional>
#include <vector>

#include "physics/simulation/SimulationConfig.h"
#include "tuning/engine/EngineBuild.h"
#include "tuning/model/EngineTorque.h"

namespace Torvane::Tuning {

/// An openly tuned engine: its torque is computed from its measures.
struct OpenEngine {
    const EngineBuild& Build;
    const Physics::InductionConfig& Induction;
    double DamageFactor = 1;                           ///< what heat and damage leave
    const std::vector<double>* Calibration = nullptr;  ///< torque factors from idle to the redline
    std::optional<double> OctaneDeficit;               ///< given where tuning is realistic

    EngineTorque At(const OperatingPoint& point) const;
};

}  // namespace Torvane::Tuning
