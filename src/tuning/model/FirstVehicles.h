#pragma once

#include <string_view>

#include "physics/values/JsonValue.h"

namespace Torvane::Tuning {

using Physics::JsonValue;

/// An engine's vehicle as the factory gave it when tunes did not tell yet what the user had edited: they hold every figure
/// of every vehicle, and those that equal these ones are not the user's. It never changes; missing for a later engine.
JsonValue FirstVehicle(std::string_view engine);

}  // namespace Torvane::Tuning
