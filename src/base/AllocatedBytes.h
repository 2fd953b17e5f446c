#pragma once

#include <cstdint>

namespace Torvane {

/// What the calling thread has taken from the heap so far, whether it gave it back or not. Shows that something allocates
/// nothing. Programs that never ask are not counted.
std::int64_t AllocatedBytes();

}  // namespace Torvane
