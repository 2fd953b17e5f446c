#include "tuning/model/TuneState.h"

#include <algorithm>
#include <stdexcept>

#include "physics/values/Js.h"

namespace Torvane::Tuning {

namespace {

[[noreturn]] void Refuse(std::string_view message, std::string_view key) {
    throw std::invalid_argument(std::string(message) + std::string(key));
}

/// Where the value of a build key stands: one of the two is set.
struct BuildField {
    double EngineBuild::*Number = nullptr;
    Text EngineBuild::*String = nullptr;
};

// In the order of EngineBuild::Keys.
constexpr BuildField BuildFields[] = {
    {.String = &EngineBuild::Name},
    {.Number = &EngineBuild::Cylinders},
    {.String = &EngineBuild::Layout},
    {.Number = &EngineBuild::BankAngleDeg},
    {.String = &EngineBuild::FiringStyle},
    {.Number = &EngineBuild::BoreMm},
    {.Number = &EngineBuild::StrokeMm},
    {.Number = &EngineBuild::RodRatio},
    {.Number = &EngineBuild::CompressionRatio},
    {.Number = &EngineBuild::IdleRpm},
    {.Number = &EngineBuild::RedlineRpm},
    {.Number = &EngineBuild::VolumetricEfficiency},
    {.String = &EngineBuild::Induction},
    {.Number = &EngineBuild::BoostBar},
    {.Number = &EngineBuild::TurboCount},
    {.Number = &EngineBuild::TurboSize},
    {.Number = &EngineBuild::TurboResponse},
    {.Number = &EngineBuild::IntercoolerEfficiency},
    {.Number = &EngineBuild::FuelOctane},
    {.Number = &EngineBuild::FuelHeatingValueMjKg},
    {.Number = &EngineBuild::Lambda},
    {.Number = &EngineBuild::IgnitionBiasDeg},
    {.Number = &EngineBuild::CoolingEfficiency},
};

BuildField FieldOf(std::string_view key) {
    const auto found = std::ranges::find(EngineBuild::Keys, key, &Text::View);
    return found == EngineBuild::Keys.end() ? BuildField{} : BuildFields[found - EngineBuild::Keys.begin()];
}

double EngineBuild::*NumberField(std::string_view key) {
    const auto number = FieldOf(key).Number;
    if (!number) Refuse("not a numeric build key: ", key);
    return number;
}

constexpr double Reinforcement::*Factors[] = {
    &Reinforcement::Piston,     &Reinforcement::ConnectingRod, &Reinforcement::Crankshaft, &Reinforcement::Block,
    &Reinforcement::Valvetrain, &Reinforcement::CoolingSystem, &Reinforcement::FuelSystem, &Reinforcement::InductionSystem,
};

double Reinforcement::*FactorField(std::string_view key) {
    const auto found = std::ranges::find(Reinforcement::Keys, key, &Text::View);
    if (found == Reinforcement::Keys.end()) Refuse("unknown reinforcement key ", key);
    return Factors[found - Reinforcement::Keys.begin()];
}

Text ComponentMaterials::*MaterialField(std::string_view key) {
    if (key == "piston") return &ComponentMaterials::Piston;
    if (key == "seal") return &ComponentMaterials::Seal;
    if (key == "bearing") return &ComponentMaterials::Bearing;
    Refuse("", key);
}

std::optional<double> OptionalNumber(const JsonValue& v) {
    if (Js::IsNullish(v)) return {};
    return v.Number();
}

}  // namespace

constinit const std::array<Text, 23> EngineBuild::Keys = {
    "name",
    "cylinders",
    "layout",
    "bankAngleDeg",
    "firingStyle",
    "boreMm",
    "strokeMm",
    "rodRatio",
    "compressionRatio",
    "idleRpm",
    "redlineRpm",
    "volumetricEfficiency",
    "induction",
    "boostBar",
    "turboCount",
    "turboSize",
    "turboResponse",
    "intercoolerEfficiency",
    "fuelOctane",
    "fuelHeatingValueMjKg",
    "lambda",
    "ignitionBiasDeg",
    "coolingEfficiency",
};

bool EngineBuild::IsKey(std::string_view key) { return std::ranges::find(Keys, key, &Text::View) != Keys.end(); }
bool EngineBuild::IsStringKey(std::string_view key) { return FieldOf(key).String != nullptr; }
double EngineBuild::GetNumber(std::string_view key) const { return this->*NumberField(key); }
void EngineBuild::SetNumber(std::string_view key, double value) { this->*NumberField(key) = value; }

const Text& EngineBuild::GetString(std::string_view key) const {
    const auto string = FieldOf(key).String;
    if (!string) Refuse("not a string build key: ", key);
    return this->*string;
}

JsonValue EngineBuild::Get(std::string_view key) const {
    return IsStringKey(key) ? JsonValue(GetString(key)) : JsonValue(GetNumber(key));
}

JsonValue EngineBuild::ToJson() const {
    JsonValue o = Js::Obj();
    for (std::size_t i = 0; i < Keys.size(); ++i) {
        const BuildField& field = BuildFields[i];
        o.Set(Keys[i], field.String ? JsonValue(this->*field.String) : JsonValue(this->*field.Number));
    }
    return o;
}

EngineBuild EngineBuild::FromJson(const JsonValue& o) {
    if (!o.IsObject()) throw std::invalid_argument("engine build must be an object");
    for (const Text& key : o.Keys())
        if (!IsKey(key)) Refuse("unsupported engine build key: ", key);
    EngineBuild build;
    for (std::size_t i = 0; i < Keys.size(); ++i) {
        const JsonValue value = o[Keys[i].View()];
        const std::string name = "engine build " + Keys[i].Str();
        if (value.IsMissing()) Refuse("engine build is missing ", Keys[i]);
        if (const auto string = BuildFields[i].String) {
            if (!value.IsString()) throw std::invalid_argument(name + " must be a string");
            build.*string = value.String();
        } else {
            if (!value.IsNumber()) throw std::invalid_argument(name + " must be a number");
            build.*BuildFields[i].Number = value.Number();
        }
    }
    return build;
}

constinit const std::array<Text, 8> Reinforcement::Keys = {
    "piston", "connectingRod", "crankshaft", "block", "valvetrain", "coolingSystem", "fuelSystem", "inductionSystem",
};

double Reinforcement::Get(std::string_view key) const { return this->*FactorField(key); }
void Reinforcement::Set(std::string_view key, double value) { this->*FactorField(key) = value; }

JsonValue Reinforcement::ToJson() const {
    JsonValue o = Js::Obj();
    for (std::size_t i = 0; i < Keys.size(); ++i) o.Set(Keys[i], this->*Factors[i]);
    return o.Set("invinciblePackage", InvinciblePackage);
}

VehicleTuning::VehicleTuning(JsonValue data) : Data(std::move(data)) {
    if (Data.IsMissing()) throw std::invalid_argument("data");
}

std::optional<Text> VehicleTuning::Label() const { return Js::Str(Data["label"]); }
double VehicleTuning::FinalDrive() const { return Js::Num(Data, "finalDrive"); }
double VehicleTuning::TireCircumferenceM() const { return Js::Num(Data, "tireCircumferenceM"); }
double VehicleTuning::MassKg() const { return Js::Num(Data, "massKg"); }
double VehicleTuning::MaxTorqueNm() const { return Js::Num(Data, "maxTorqueNm"); }
double VehicleTuning::DragArea() const { return Js::Num(Data, "dragArea"); }

std::optional<double> AutomaticTransmission::GetNullable(std::string_view key) const {
    if (key == "upshiftRpm") return UpshiftRpm;
    if (key == "downshiftRpm") return DownshiftRpm;
    if (key == "shiftDurationMs") return ShiftDurationMs;
    if (key == "launchRpm") return LaunchRpm;
    Refuse("unknown automatic transmission key ", key);
}

void AutomaticTransmission::Set(std::string_view key, std::optional<double> value) {
    const auto required = [&] {
        if (!value) throw std::invalid_argument(std::string(key) + " cannot be null");
        return *value;
    };
    if (key == "upshiftRpm")
        UpshiftRpm = value;
    else if (key == "downshiftRpm")
        DownshiftRpm = value;
    else if (key == "shiftDurationMs")
        ShiftDurationMs = required();
    else if (key == "launchRpm")
        LaunchRpm = required();
    else
        Refuse("unknown automatic transmission key ", key);
}

JsonValue AutomaticTransmission::ToJson(bool lastShiftAtNull) const {
    return Js::Obj()
        .Set("mode", Mode)
        .Set("upshiftRpm", UpshiftRpm)
        .Set("downshiftRpm", DownshiftRpm)
        .Set("shiftDurationMs", ShiftDurationMs)
        .Set("launchRpm", LaunchRpm)
        .Set("lastShiftAt", lastShiftAtNull ? JsonValue::Null : JsonValue(LastShiftAt));
}

AutomaticTransmission AutomaticTransmission::FromJson(const JsonValue& o) {
    return {
        .Mode = o["mode"].String(),
        .UpshiftRpm = OptionalNumber(o["upshiftRpm"]),
        .DownshiftRpm = OptionalNumber(o["downshiftRpm"]),
        .ShiftDurationMs = o["shiftDurationMs"].Number(),
        .LaunchRpm = o["launchRpm"].Number(),
        .LastShiftAt = OptionalNumber(o["lastShiftAt"]).value_or(AutomaticTransmission().LastShiftAt),
    };
}

const Text& ComponentMaterials::Get(std::string_view key) const { return this->*MaterialField(key); }
void ComponentMaterials::Set(std::string_view key, Text value) { this->*MaterialField(key) = std::move(value); }

JsonValue ComponentMaterials::ToJson() const { return Js::Obj().Set("piston", Piston).Set("seal", Seal).Set("bearing", Bearing); }

JsonValue AcousticSettings::ToJson() const {
    return Js::Obj().Set("roadSurface", RoadSurface).Set("scene", Scene).Set("listener", Listener);
}

AcousticSettings AcousticSettings::FromJson(const JsonValue& o) {
    return {o["roadSurface"].String(), o["scene"].String(), o["listener"].String()};
}

JsonValue EngineTune::ToJson() const { return Js::Obj().Set("idle", Idle).Set("redline", Redline); }
EngineTune EngineTune::FromJson(const JsonValue& o) { return {Js::Num(o, "idle"), Js::Num(o, "redline")}; }

JsonValue GeometrySetting::ToJson() const { return Js::Obj().Set("bore", Bore).Set("stroke", Stroke); }
GeometrySetting GeometrySetting::FromJson(const JsonValue& o) { return {Js::Num(o, "bore"), Js::Num(o, "stroke")}; }

JsonValue FaultChallenge::ToJson() const {
    return Js::Obj().Set("active", Active).Set("fault", Fault).Set("attempts", Attempts).Set("solved", Solved);
}

FaultChallenge FaultChallenge::FromJson(const JsonValue& o) {
    const JsonValue fault = o["fault"];
    return {
        .Active = o["active"].Bool(),
        .Fault = Js::IsNullish(fault) ? std::nullopt : std::optional(fault.String()),
        .Attempts = o["attempts"].Number(),
        .Solved = o["solved"].Bool(),
    };
}

TuneState TuneState::Clone() const {
    TuneState copy(*this);
    for (auto& [id, profile] : copy.EngineProfiles) profile = profile.DeepClone();
    copy.DynoCurve = DynoCurve.DeepClone();
    copy.LastRiskAssessment = LastRiskAssessment.DeepClone();
    return copy;
}

}  // namespace Torvane::Tuning
