#pragma once

#include <optional>
#include <string_view>

#include "base/Text.h"

namespace Torvane::Tuning {

/// The rule of a layout that this number of cylinders breaks, as the user reads it.
std::optional<Text> CustomLayoutRuleError(std::string_view layout, double cylinders);

/// The number of rotors in words.
Text RotorsText(double rotors);

}  // namespace Torvane::Tuning
