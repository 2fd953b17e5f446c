#pragma once

#include <functional>

#include "physics/values/JsonValue.h"

namespace Torvane::Physics {

/// Plays a scenario: "config", "controls", "initialState" and "now" create a simulation, then every entry of "steps"
/// may "configure" it, set "controls", run a "command" and advance it by "n" steps of "dt" seconds.
///
/// Each answer names the entry ("at", -1 is the creation) and holds an "error", the "events", or, where the entry asks
/// for them, a "snapshot" or the state of the finer models ("app"). Numbers that are not finite are written as texts.
void PlayScenario(const JsonValue& scenario, const std::function<void(const JsonValue&)>& answer);

}  // namespace Torvane::Physics
