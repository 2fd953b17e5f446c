#include "ui/drive/DriveTexts.h"

#include <array>

#include "physics/values/JsMath.h"
#include "ui/kit/NumberText.h"

namespace Torvane::UI::DriveTexts {

namespace {

/// As many gears as a vehicle can have.
constexpr std::array<Text, 21> LongNames{"N 空挡", "1 挡",  "2 挡",  "3 挡",  "4 挡",  "5 挡",  "6 挡",
                                         "7 挡",   "8 挡",  "9 挡",  "10 挡", "11 挡", "12 挡", "13 挡",
                                         "14 挡",  "15 挡", "16 挡", "17 挡", "18 挡", "19 挡", "20 挡"};

}  // namespace

Text GearShort(double gear) {
    const std::int32_t number = Physics::JsMath::ToInt32(gear);
    return number == 0 ? Text("N") : NumberText::Int(number);
}

Text GearLong(double gear) {
    const std::int32_t number = Physics::JsMath::ToInt32(gear);
    if (number >= 0 && number < static_cast<std::int32_t>(LongNames.size())) return LongNames[static_cast<std::size_t>(number)];
    return NumberText::Int(number).Str() + " 挡";
}

Text StateName(const Text& state) {
    if (state == "off") return "待机";
    if (state == "cranking") return "起动中";
    if (state == "catching") return "正在点火";
    if (state == "on") return "运行中";
    if (state == "stopping") return "滑行熄火";
    return state;
}

}  // namespace Torvane::UI::DriveTexts
