#pragma once

#include <cstdint>
#include <string>

namespace Torvane::Platform {

/// Moments as texts; milliseconds count from 1970, UTC.
struct Dates {
    static std::int64_t NowMs();
    /// "2026-05-03 18:07", where the user is.
    static std::string LocalMinute(std::int64_t ms);
    /// "2026-05-03T16:07:09.250Z"
    static std::string Utc(std::int64_t ms);
    /// "2026-05-03T16:07:09.2503817Z"
    static std::string ExactNow();
};

}  // namespace Torvane::Platform
