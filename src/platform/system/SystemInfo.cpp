#include "platform/system/SystemInfo.h"

#include <sys/utsname.h>
#include <unistd.h>

#include <fstream>
#include <thread>

namespace Torvane::Platform {

namespace {

/// The text after a key in the first line that begins with it.
std::string ValueOf(const char* file, std::string_view key) {
    std::ifstream lines(file);
    for (std::string line; std::getline(lines, line);) {
        if (!line.starts_with(key)) continue;
        const std::size_t from = line.find_first_not_of(" \t:=\"", key.size());
        if (from == std::string::npos) continue;
        return line.substr(from, line.find_last_not_of(" \t\"") - from + 1);
    }
    return {};
}

std::vector<std::string> ReadArguments() {
    std::ifstream line("/proc/self/cmdline", std::ios::binary);
    std::vector<std::string> arguments;
    for (std::string argument; std::getline(line, argument, '\0');) arguments.push_back(argument);
    if (!arguments.empty()) arguments.erase(arguments.begin());
    return arguments;
}

SystemInfo Ask() {
    SystemInfo info;
    info.DeviceModel = ValueOf("/sys/devices/virtual/dmi/id/product_name", "");
    info.OperatingSystem = ValueOf("/etc/os-release", "PRETTY_NAME");
    if (utsname kernel{}; info.OperatingSystem.Empty() && uname(&kernel) == 0) info.OperatingSystem = kernel.sysname;
    info.Processor = ValueOf("/proc/cpuinfo", "model name");
    info.ProcessorCount = std::max(1, static_cast<int>(std::thread::hardware_concurrency()));
    info.MemoryMb = static_cast<int>(sysconf(_SC_PHYS_PAGES) / 1024 * (sysconf(_SC_PAGESIZE) / 1024));
    info.Arguments = ReadArguments();
    info.AppVersion = TORVANE_VERSION;
    return info;
}

}  // namespace

bool SystemInfo::ListsPointer(std::istream& devices) {
    constexpr std::string_view Properties = "B: PROP=", Relative = "B: REL=";
    constexpr unsigned long MovesPointer = 1, XAndY = 3;
    bool any = false;
    for (std::string line; std::getline(devices, line); any = true) {
        // Several words stand highest first.
        const auto lowest = [&] { return std::strtoul(line.c_str() + line.find_last_of("= ") + 1, nullptr, 16); };
        if (line.starts_with(Properties) && (lowest() & MovesPointer) != 0) return true;
        if (line.starts_with(Relative) && (lowest() & XAndY) == XAndY) return true;
    }
    return !any;
}

bool SystemInfo::ProcessorDraws() const {
    const std::string_view device = GraphicsDevice;
    return device.starts_with("llvmpipe") || device.starts_with("softpipe");
}

SystemInfo& SystemInfo::Current() {
    static SystemInfo info = Ask();
    return info;
}

}  // namespace Torvane::Platform
