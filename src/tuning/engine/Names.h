#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "base/Text.h"

namespace Torvane::Tuning {

/// Every run of white space becomes one space.
std::string CollapseWhitespace(std::string_view text);
/// A typed name as it is kept: single spaces, none at the ends, at most so many UTF-16 units.
Text TidyName(std::string_view name, std::size_t units);

}  // namespace Torvane::Tuning
