#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

namespace Torvane::Platform {

enum class LogLevel : std::uint8_t { Info, Warning, Error };

/// The app's log. Every line begins with the name of the component that writes it. Safe from every thread.
class Log {
public:
    static void Info(std::string_view line) { Write(LogLevel::Info, line); }
    static void Warning(std::string_view line) { Write(LogLevel::Warning, line); }
    static void Error(std::string_view line) { Write(LogLevel::Error, line); }
    static void Write(LogLevel level, std::string_view line);

    /// Hands every line to this listener, too, until it is set to nothing.
    static void Listen(std::function<void(LogLevel, std::string_view)> listener);
};

}  // namespace Torvane::Platform
