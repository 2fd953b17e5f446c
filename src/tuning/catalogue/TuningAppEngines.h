#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/Text.h"
#include "physics/values/JsonValue.h"
#include "tuning/catalogue/TuningAppData.h"

/// Real engines with their vehicles that the app adds to the engine library.
namespace Torvane::Tuning::TuningAppEngines {

using Physics::JsonValue;

/// No text, a number of 0 and no ratios mean "not known".
struct Engine {
    Text Id;
    Text Brand;
    std::optional<Text> Code;
    Text Vehicle;
    std::optional<Text> Market;
    Text Class;   ///< "car", "motorcycle", "pickup", "truck" or "tractor"
    Text Fuel;    ///< "gasoline" or "diesel"
    Text Layout;  ///< "I4", "V8", "H6", … or "R2", "R3" by rotors
    Text Aspiration;
    Text PowerUnit;  ///< "PS", "kW" or "hp"
    std::optional<Text> Gearbox;
    std::optional<Text> Drive;  ///< "fwd", "rwd" or "awd"
    int Year = 0;
    int Cylinders = 0;
    double Cc = 0;  ///< cm³
    double Power = 0;
    double PowerRpm = 0;
    double Nm = 0;       ///< peak torque
    double NmRpm = 0;    ///< its speed, or where its band begins
    double NmRpmTo = 0;  ///< where its band ends
    double Redline = 0;  ///< rpm
    double Bore = 0;     ///< mm
    double Stroke = 0;   ///< mm
    double Compression = 0;
    double Mass = 0;  ///< kg, a motorcycle's with its rider
    double Final = 0;
    double Tyre = 0;             ///< circumference, m
    double Drag = 0;             ///< drag area, m²
    double Traction = 0;         ///< coefficient
    double Limiter = 0;          ///< km/h
    double TopSpeed = 0;         ///< km/h
    double FrontShare = 0;       ///< of the mass on the front axle
    std::vector<double> Ratios;  ///< forward gears, first gear first
};

inline constexpr double DieselCompression = 17;

const std::vector<Engine>& Engines();
inline std::size_t Count() { return Engines().size(); }
/// The added engine with this id; null when there is none.
const Engine* ById(std::string_view id);

/// Appends a record for every engine whose id the library does not hold yet.
void AddTo(const JsonValue& library);
JsonValue Record(const Engine& e);
bool IsAdded(const JsonValue& record);
std::optional<TuningAppData::Car> CarOf(std::string_view recordId);
/// 0 when the id is unknown.
double CompressionOf(std::string_view recordId);

}  // namespace Torvane::Tuning::TuningAppEngines
