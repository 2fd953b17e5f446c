#pragma once

#include "physics/values/JsonValue.h"

namespace Torvane::Runtime {
class SimulationBridge;
}

namespace Torvane::UI {

/// What makes a risky tune safe in one go and keeps what its user built: an issue of an assessment, whose patches hold all
/// changes. Missing where no such changes are known.
Physics::JsonValue SafeAdvice(const Runtime::SimulationBridge& bridge);

}  // namespace Torvane::UI
