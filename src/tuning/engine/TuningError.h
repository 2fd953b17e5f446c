#pragma once

#include <stdexcept>
#include <string_view>

#include "base/Text.h"

namespace Torvane::Tuning {

/// A refused edit or unusable data. The message is what the user reads.
class TuningError : public std::runtime_error {
public:
    /// "Error", "RangeError" for a value outside its range, "TypeError" for one of the wrong shape.
    TuningError(const Text& message, Text jsType) : std::runtime_error(message.Data()), JsType(std::move(jsType)) {}

    const Text JsType;
};

}  // namespace Torvane::Tuning
