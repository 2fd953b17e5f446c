#pragma once

#include <string_view>

#include "physics/values/JsonValue.h"

namespace Torvane::Tuning {

using Physics::JsonValue;

/// The members of vehicle data that a tune keeps; the others always come from the catalogue.
inline constexpr std::string_view VehicleFigures[] = {"ratios",          "finalDrive", "tireCircumferenceM", "efficiency",
                                                      "massKg",          "dragArea",   "tractionCoeff",      "maxTorqueNm",
                                                      "speedLimiterKph", "brakeForce", "upshiftRpm",         "downshiftRpm"};

/// The keys of the figures in which a vehicle differs from a factory's.
JsonValue DifferingFigures(const JsonValue& vehicle, const JsonValue& factory);
/// The keys of the figures that the user had edited when the tune was stored.
JsonValue EditedFigures(const JsonValue& tune, std::string_view engine, const JsonValue& factory);

}  // namespace Torvane::Tuning
