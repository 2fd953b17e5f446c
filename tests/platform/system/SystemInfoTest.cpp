#include "platform/system/SystemInfo.h"

#include <gtest/gtest.h>

#include <sstream>

TEST(SystemInfo, AMouseOrAPadMovesThePointerAndATouchScreenDoesNot) {
    const std::string tablet =
        "N: Name=\"Goodix Capacitive TouchScreen\"\nH: Handlers=mouse0 event1\nB: PROP=2\nB: EV=b\nB: ABS=2658000 3\n\n"
        "N: Name=\"Keyboard with a wheel for the volume\"\nB: PROP=0\nB: KEY=1000000 0 3\nB: REL=1040\n\n";
    const struct {
        std::string Devices;
        bool Pointer;
    } cases[] = {
        {tablet, false},
        {tablet + "N: Name=\"USB Optical Mouse\"\nB: PROP=0\nB: REL=1943\n\n", true},
        {tablet + "N: Name=\"SynPS/2 Synaptics TouchPad\"\nB: PROP=5\nB: ABS=660800011000003\n\n", true},
        {"", true},
    };
    for (const auto& [devices, pointer] : cases) {
        std::istringstream list(devices);
        EXPECT_EQ(Torvane::Platform::SystemInfo::ListsPointer(list), pointer) << devices;
    }
}
