#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

#include "base/Text.h"

namespace Torvane::Platform {

enum class SystemKind : std::uint8_t { Android, Ios, Windows, Mac, Other };

/// The device and the way the program was started. Everything is found out at first use, and may be replaced.
struct SystemInfo {
    static SystemInfo& Current();

    SystemKind Kind = SystemKind::Other;
    bool IsMobile() const { return Kind == SystemKind::Android || Kind == SystemKind::Ios; }
    /// The application finds these three.
    bool HasTouch = false, HasMouse = true;
    /// Whether one of these devices moves a pointer: a mouse, or the pad below a keyboard. They are listed as Linux does in
    /// /proc/bus/input/devices; nobody knows without a list.
    static bool ListsPointer(std::istream& devices);
    Text GraphicsDevice;
    /// There is no such device: the processor draws, too.
    bool ProcessorDraws() const;

    Text DeviceModel, OperatingSystem, Processor;
    int ProcessorCount = 1;
    int MemoryMb = 0;
    /// The words of the command line after the program's name.
    std::vector<std::string> Arguments;
    Text AppVersion;
};

}  // namespace Torvane::Platform
