#pragma once

#include <memory>

#include "platform/ui/StyleSheet.h"

namespace Torvane::UI {

/// The look of the whole interface, from the delivered sheets.
std::shared_ptr<const Platform::StyleSheet> LoadStyles();

}  // namespace Torvane::UI
