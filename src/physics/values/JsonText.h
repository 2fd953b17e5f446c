#pragma once

#include <string>
#include <string_view>

#include "physics/values/JsonValue.h"

namespace Torvane::Physics {

/// Reads a whole JSON text. Throws "JSON: … at offset …" at the first fault, offsets counted in UTF-16 units.
struct JsonReader {
    /// Reads a JSON text. With reviveInfinity the texts "__Infinity" and "__-Infinity" become numbers.
    static JsonValue Parse(std::string_view text, bool reviveInfinity);

    static constexpr int MaxDepth = 256;
};

struct JsonWriter {
    /// Compact, or indented by two spaces a level. Numbers that are not finite are written as null.
    static std::string Write(const JsonValue& value, bool indent);
};

}  // namespace Torvane::Physics
