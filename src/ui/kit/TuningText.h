#pragma once

#include <string_view>

#include "physics/values/JsonValue.h"

namespace Torvane::Tuning {
class TuningModel;
}

namespace Torvane::UI {

/// Puts what the tune says into the user's words.
struct TuningText {
    static Text Map(const Text& text);
    /// The start risk without what doesn't concern this kind of engine. The given report is never changed.
    static Physics::JsonValue ApplicableRisk(const Physics::JsonValue& risk, const Tuning::TuningModel& model,
                                             std::string_view engineId);
    static bool IsMotorcycle(const Tuning::TuningModel& model, std::string_view engineId);
    /// The library record behind an engine of the catalogue; missing without one.
    static Physics::JsonValue RecordOf(const Tuning::TuningModel& model, std::string_view engineId);
};

}  // namespace Torvane::UI
