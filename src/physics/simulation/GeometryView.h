#pragma once

#include <memory>

#include "physics/simulation/SimulationConfig.h"

namespace Torvane::Physics {

/// The geometry together with the speed of its piston or rotor now.
struct GeometryView {
    std::shared_ptr<const GeometryConfig> Config;
    double MeanPistonSpeedMs = 0;  ///< m/s
    double RotorTipSpeedMs = 0;    ///< m/s

    const GeometryConfig* operator->() const { return Config.get(); }
    JsonValue ToJson() const;
    static GeometryView FromJson(const JsonValue& v);
};

}  // namespace Torvane::Physics
