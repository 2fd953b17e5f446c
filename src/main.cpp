#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>

#include "platform/app/Application.h"
#include "platform/system/SystemInfo.h"

using namespace Torvane::Platform;

namespace {

/// Tests that drive the app by themselves go on while somebody works in another window.
bool DrivesItself() {
    return std::getenv("TORVANE_AUTOTEST") || std::ranges::any_of(SystemInfo::Current().Arguments, [](const auto& argument) {
               return argument == "-torvane-autotest" || argument == "-audiobench" || argument == "-engineViewPerf";
           });
}

}  // namespace

int main() {
    try {
        Application app(ApplicationOptions::Read(SystemInfo::Current().Arguments));
        app.RunsInBackground = DrivesItself();
        app.Run();
        return 0;
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
}
