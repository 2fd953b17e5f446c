#include <cstdio>
#include <exception>

#include "platform/app/Application.h"
#include "platform/system/SystemInfo.h"

int main() {
    using namespace Torvane::Platform;
    try {
        Application app(ApplicationOptions::Read(SystemInfo::Current().Arguments));
        app.Run();
        return 0;
    } catch (const std::exception& fault) {
        std::fprintf(stderr, "%s\n", fault.what());
        return 1;
    }
}
