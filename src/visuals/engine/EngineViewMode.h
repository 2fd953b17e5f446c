#pragma once

#include <cstdint>

namespace Torvane::Visuals {

/// What of the engine one sees, and from where.
enum class EngineViewMode : std::int32_t { Cutaway, Solid, Transparent, Exploded };
enum class EngineViewAngle : std::int32_t { Iso, Front, Side, Top };

}  // namespace Torvane::Visuals
