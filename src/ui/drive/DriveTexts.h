#pragma once

#include "base/Text.h"

namespace Torvane::UI {

/// How gears and engine states are called wherever one drives.
namespace DriveTexts {

/// "N", "3"
Text GearShort(double gear);
/// "N 空挡", "3 挡"
Text GearLong(double gear);
/// The name of "off", "cranking", "catching", "on" and "stopping"; other states keep their own.
Text StateName(const Text& state);

}  // namespace DriveTexts

}  // namespace Torvane::UI
