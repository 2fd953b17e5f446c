#include "tuning/engine/AutomaticTransmission.h"

#include <stdexcept>

#include "physics/values/Js.h"

namespace Torvane::Tuning {

namespace {

[[noreturn]] void RefuseKey(std::string_view key) {
    throw std::invalid_argument("unknown automatic transmission key " + std::string(key));
}

}  // namespace

double AutomaticTransmission::Get(std::string_view key) const {
    if (key == "shiftDurationMs") return ShiftDurationMs;
    if (key == "launchRpm") return LaunchRpm;
    RefuseKey(key);
}

void AutomaticTransmission::Set(std::string_view key, double value) {
    if (key == "shiftDurationMs")
        ShiftDurationMs = value;
    else if (key == "launchRpm")
        LaunchRpm = value;
    else
        RefuseKey(key);
}

JsonValue AutomaticTransmission::ToJson(const ShiftSpeeds& speeds, bool lastShiftAtNull) const {
    return Js::Obj()
        .Set("mode", Mode)
        .Set("upshiftRpm", speeds.UpshiftRpm)
        .Set("downshiftRpm", speeds.DownshiftRpm)
        .Set("shiftDurationMs", ShiftDurationMs)
        .Set("launchRpm", LaunchRpm)
        .Set("lastShiftAt", lastShiftAtNull ? JsonValue::Null : JsonValue(LastShiftAt));
}

AutomaticTransmission AutomaticTransmission::FromJson(const JsonValue& o) {
    const JsonValue lastShiftAt = o["lastShiftAt"];
    return {
        .Mode = o["mode"].String(),
        .ShiftDurationMs = o["shiftDurationMs"].Number(),
        .LaunchRpm = o["launchRpm"].Number(),
        .LastShiftAt = Js::IsNullish(lastShiftAt) ? AutomaticTransmission().LastShiftAt : lastShiftAt.Number(),
    };
}

}  // namespace Torvane::Tuning
