#include "tuning/engine/TuningSwitches.h"

#include <cmath>

#include "base/Rounding.h"

namespace Torvane::Tuning {

double TuningSwitches::StartHoldMs(double webMs) const { return QuickStart ? RoundHalfEven(webMs * QuickStartFactor) : webMs; }

bool TuningSwitches::TooLarge(double value) const { return InputLimits && std::fabs(value) > MaxTypedValue; }

}  // namespace Torvane::Tuning
