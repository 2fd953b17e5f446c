#pragma once

#include <cstdint>
#include <string_view>

#include "base/Text.h"

namespace Torvane::Platform {

/// The user's settings: numbers and texts by name, kept between runs. Main thread only. Read at first use; written by
/// Save, and by the application when it is paused, loses the focus or ends.
struct Settings {
    // A value of another kind counts as absent.
    static std::int32_t GetInt(std::string_view key, std::int32_t absent);
    static float GetFloat(std::string_view key, float absent);
    static Text GetText(std::string_view key, const Text& absent);
    static void SetInt(std::string_view key, std::int32_t value);
    static void SetFloat(std::string_view key, float value);
    static void SetText(std::string_view key, Text value);
    /// Does nothing when nothing changed; a failure is logged.
    static void Save();
    /// Forgets what wasn't saved and reads the file again.
    static void Reload();
    /// Another one after every Reload: whoever keeps a copy has to read again.
    static std::uint32_t Version();
};

}  // namespace Torvane::Platform
