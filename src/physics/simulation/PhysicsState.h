#pragma once

#include <optional>

#include "physics/simulation/EngineOutput.h"
#include "physics/values/JsonValue.h"

namespace Torvane::Physics {

/// The intake manifold and the loads on the crankshaft.
struct PhysicsStateData {
    double MapKpa = AtmosphereKpa;                      ///< absolute, kPa
    double Ve = 0.46;                                   ///< volumetric efficiency
    double BoostKpa = 0;                                ///< kPa
    std::optional<double> EngineBrakeLoad = 0;          ///< 0..1
    std::optional<double> DrivelineMechanicalLoad = 0;  ///< 0..1

    JsonValue ToJson() const;
    static PhysicsStateData FromJson(const JsonValue& v);
    template <class Self, class Visitor>
    static void Members(Self& self, Visitor& member);
};

/// The clock of the simulation.
struct FixedPhysicsState {
    double Step = 1.0 / 240;  ///< s
    double Accumulator = 0;
    double SimTime = 0;  ///< ms
    double Phase = 0;    ///< of the 720° cycle, 0..1
    double Ticks = 0;    ///< steps done
    double LastPublish = 0;

    JsonValue ToJson() const;
    static FixedPhysicsState FromJson(const JsonValue& v);
    template <class Self, class Visitor>
    static void Members(Self& self, Visitor& member);
};

}  // namespace Torvane::Physics
