#include "platform/system/Dates.h"

#include <chrono>
#include <cstdio>
#include <ctime>

namespace Torvane::Platform {

namespace {

std::string Format(const char* format, const std::tm& time) {
    char text[32];
    return {text, std::strftime(text, sizeof text, format, &time)};
}

std::string Utc(std::int64_t ticks, std::int64_t ticksPerSecond, int digits) {
    std::int64_t fraction = ticks % ticksPerSecond;
    if (fraction < 0) fraction += ticksPerSecond;
    const auto seconds = static_cast<std::time_t>((ticks - fraction) / ticksPerSecond);
    std::tm time{};
    gmtime_r(&seconds, &time);
    char rest[16];
    std::snprintf(rest, sizeof rest, ".%0*lldZ", digits, static_cast<long long>(fraction));
    return Format("%Y-%m-%dT%H:%M:%S", time) + rest;
}

template <class Unit>
std::int64_t Now() {
    return std::chrono::duration_cast<Unit>(std::chrono::system_clock::now().time_since_epoch()).count();
}

}  // namespace

std::int64_t Dates::NowMs() { return Now<std::chrono::milliseconds>(); }

std::string Dates::LocalMinute(std::int64_t ms) {
    const auto seconds = static_cast<std::time_t>(ms / 1000);
    std::tm time{};
    localtime_r(&seconds, &time);
    return Format("%Y-%m-%d %H:%M", time);
}

std::string Dates::Utc(std::int64_t ms) { return Platform::Utc(ms, 1000, 3); }

std::string Dates::ExactNow() {
    return Platform::Utc(Now<std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>>(), 10'000'000, 7);
}

}  // namespace Torvane::Platform
