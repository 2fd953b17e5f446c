#pragma once

#include <map>
#include <optional>
#include <string_view>

#include "base/Text.h"
#include "physics/values/JsonValue.h"
#include "tuning/catalogue/TuningAppData.h"

/// Figures that engine library records lack, so that they too become engines that run.
namespace Torvane::Tuning::TuningAppLibrary {

using Physics::JsonValue;

inline constexpr Text Na = "naturally-aspirated";
inline constexpr Text Turbo = "turbo";
inline constexpr Text TwinTurbo = "twin-turbo";
inline constexpr Text QuadTurbo = "quad-turbo";

/// No text and a number of 0 mean "not known".
struct Spec {
    std::optional<Text> Aspiration;
    std::optional<Text> Code;
    double Cc = 0;        ///< cm³
    double Nm = 0;        ///< peak torque
    double NmRpm = 0;     ///< its speed, or where its band begins
    double NmRpmTo = 0;   ///< where its band ends
    double PowerRpm = 0;  ///< speed of peak power
    double Redline = 0;   ///< rpm
    double Compression = 0;
    bool EstimatedTorque = false;
};

// What library records lack, by their id
const std::map<std::string_view, Spec>& Specs();
const std::map<std::string_view, TuningAppData::Car>& Cars();

/// Fills the missing figures into the library's records and marks those complete that have everything then.
void Complete(const JsonValue& library);
/// 0 when not known.
double CompressionOf(std::string_view recordId);
/// 3 for "R3", 4 for "R4", else 0: two rotors are the standard.
int ExtraRotors(std::string_view layout);
/// "R2", "R3" or "R4".
bool IsRotary(std::string_view layout);

}  // namespace Torvane::Tuning::TuningAppLibrary
