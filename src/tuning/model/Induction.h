#pragma once

#include "physics/values/JsonValue.h"

namespace Torvane::Tuning {

/// "supercharger", "turbo" or "na", as the engine was built.
Text StockInductionMode(const Physics::JsonValue& profile);

/// The blow-off valve of a turbocharged engine; it opens at this boost.
Physics::JsonValue BlowOffValve(double thresholdKpa);

}  // namespace Torvane::Tuning
