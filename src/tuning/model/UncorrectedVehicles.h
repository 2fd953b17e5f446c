#pragma once

#include <string_view>

#include "physics/values/JsonValue.h"

namespace Torvane::Tuning {

using Physics::JsonValue;

/// An engine's vehicle as the factory gave it before its figures were corrected; missing for those that never were. Tunes of
/// that time hold every figure of every vehicle without telling which the user had edited: those that equal these were not.
JsonValue UncorrectedVehicle(std::string_view engine);

}  // namespace Torvane::Tuning
