#include "platform/system/Log.h"

#include <cstdio>
#include <mutex>
#include <string>

namespace Torvane::Platform {

namespace {

std::mutex lock;
std::function<void(LogLevel, std::string_view)> listening;

}  // namespace

void Log::Write(LogLevel level, std::string_view line) {
    const char* mark = level == LogLevel::Error ? "error: " : level == LogLevel::Warning ? "warning: " : "";
    const std::string text = mark + std::string(line) + '\n';
    const std::lock_guard guard(lock);
    std::fputs(text.c_str(), stderr);
    if (listening) listening(level, line);
}

void Log::Listen(std::function<void(LogLevel, std::string_view)> listener) {
    const std::lock_guard guard(lock);
    listening = std::move(listener);
}

}  // namespace Torvane::Platform
