#pragma once

#include "sample-banks/CycleLibrary.h"

namespace Torvane::SampleBanks {

/// Bangs and crackles of the exhaust, and the starters.
Library MakeShots();

}  // namespace Torvane::SampleBanks
