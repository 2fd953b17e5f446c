#pragma once

#include <array>
#include <limits>
#include <optional>

#include "base/OrderedMap.h"
#include "physics/values/JsonValue.h"
#include "tuning/model/RangeControl.h"

// The records of a tune, with the JSON forms that saved tunes and the simulation's configuration hold. Copying a record
// copies all of it.
namespace Torvane::Tuning {

using Physics::JsonValue;

/// How one engine is built.
struct EngineBuild {
    Text Name;
    double Cylinders = 0;
    Text Layout = "inline";  ///< "inline", "v", "boxer" or "w"
    double BankAngleDeg = 0;
    Text FiringStyle = "even";  ///< or "paired"
    double BoreMm = 0;
    double StrokeMm = 0;
    double RodRatio = 0;  ///< rod length over stroke
    double CompressionRatio = 0;
    double IdleRpm = 0;
    double RedlineRpm = 0;
    double VolumetricEfficiency = 0;
    Text Induction = "na";  ///< or "turbo", "supercharger"
    double BoostBar = 0;
    double TurboCount = 0;
    double TurboSize = 0;
    double TurboResponse = 0;
    double IntercoolerEfficiency = 0;
    double FuelOctane = 0;
    double FuelHeatingValueMjKg = 0;
    double Lambda = 0;
    double IgnitionBiasDeg = 0;
    double CoolingEfficiency = 0;

    static const std::array<Text, 23> Keys;
    static bool IsKey(std::string_view key);
    static bool IsStringKey(std::string_view key);

    // A key of another kind throws std::invalid_argument.
    double GetNumber(std::string_view key) const;
    void SetNumber(std::string_view key, double value);
    const Text& GetString(std::string_view key) const;
    JsonValue Get(std::string_view key) const;

    JsonValue ToJson() const;
    /// Takes exactly the 23 keys, each of its kind; else throws std::invalid_argument.
    static EngineBuild FromJson(const JsonValue& o);
};

/// Strength factors of an engine's components, 1 as built.
struct Reinforcement {
    double Piston = 1;
    double ConnectingRod = 1;
    double Crankshaft = 1;
    double Block = 1;
    double Valvetrain = 1;
    double CoolingSystem = 1;
    double FuelSystem = 1;
    double InductionSystem = 1;
    bool InvinciblePackage = false;  ///< nothing breaks

    static const std::array<Text, 8> Keys;
    // Another key throws std::invalid_argument.
    double Get(std::string_view key) const;
    void Set(std::string_view key, double value);

    JsonValue ToJson() const;
};

/// Vehicle and gearbox of one engine: a JSON object, so that it can hold every parameter that the tables define.
class VehicleTuning {
public:
    explicit VehicleTuning(JsonValue data);
    VehicleTuning(const VehicleTuning& other) : Data(other.Data.DeepClone()) {}
    VehicleTuning(VehicleTuning&&) noexcept = default;
    VehicleTuning& operator=(VehicleTuning other) noexcept {
        Data = std::move(other.Data);
        return *this;
    }

    JsonValue Data;

    std::optional<Text> Label() const;
    /// Element 0 is neutral (0), the forward gears follow.
    JsonValue Ratios() const { return Data["ratios"]; }
    // NaN when missing.
    double FinalDrive() const;
    double TireCircumferenceM() const;
    double MassKg() const;
    double MaxTorqueNm() const;
    double DragArea() const;  ///< m²
    // May be missing or null.
    JsonValue Efficiency() const { return Data["efficiency"]; }
    JsonValue TractionCoeff() const { return Data["tractionCoeff"]; }
    JsonValue SpeedLimiterKph() const { return Data["speedLimiterKph"]; }
};

/// The automatic gearbox, shared by all engines.
struct AutomaticTransmission {
    Text Mode = "auto";                                             ///< or "manual"
    std::optional<double> UpshiftRpm;                               ///< automatic when absent
    std::optional<double> DownshiftRpm;                             ///< automatic when absent
    double ShiftDurationMs = 110;                                   ///< ms
    double LaunchRpm = 2400;                                        ///< rpm
    double LastShiftAt = -std::numeric_limits<double>::infinity();  ///< simulation time, ms

    std::optional<double> GetNullable(std::string_view key) const;
    void Set(std::string_view key, std::optional<double> value);

    JsonValue ToJson(bool lastShiftAtNull) const;
    static AutomaticTransmission FromJson(const JsonValue& o);
};

/// Materials of the parts that decide an engine's life.
struct ComponentMaterials {
    Text Piston = "oem";
    Text Seal = "oem";
    Text Bearing = "oem";

    // Another key throws std::invalid_argument.
    const Text& Get(std::string_view key) const;
    void Set(std::string_view key, Text value);

    JsonValue ToJson() const;
};

struct AcousticSettings {
    Text RoadSurface = "smooth";
    Text Scene = "open";
    Text Listener = "rear";

    JsonValue ToJson() const;
    static AcousticSettings FromJson(const JsonValue& o);
};

/// The speeds last set for an engine, rpm.
struct EngineTune {
    double Idle = 0;
    double Redline = 0;

    JsonValue ToJson() const;
    static EngineTune FromJson(const JsonValue& o);
};

/// The dimensions last set for an engine, mm.
struct GeometrySetting {
    double Bore = 0;
    double Stroke = 0;

    JsonValue ToJson() const;
    static GeometrySetting FromJson(const JsonValue& o);
};

/// A fault is hidden in the engine and the user looks for it.
struct FaultChallenge {
    bool Active = false;
    std::optional<Text> Fault;
    double Attempts = 0;  ///< wrong diagnoses
    bool Solved = false;

    JsonValue ToJson() const;
    static FaultChallenge FromJson(const JsonValue& o);
};

/// Lasting damage of one engine, as the prediction sees it.
struct DamageSummary {
    double OutputFactor = 1;
    double ThermalDebt = 0;
};

/// Everything about the live tune that can change, with what the runtime mirrors from the running engine.
class TuneState {
public:
    TuneState() = default;
    TuneState(TuneState&&) = default;
    /// A copy that shares nothing.
    TuneState Clone() const;

    Text Name;
    Text EngineType = "v8";
    // By engine id.
    OrderedMap<EngineBuild> EngineBuildByEngine;
    OrderedMap<bool> EngineBuildDirtyByEngine;  ///< the user changed that build
    OrderedMap<Reinforcement> ReinforcementByEngine;
    OrderedMap<VehicleTuning> VehicleTuningByEngine;
    Tuning::AutomaticTransmission AutomaticTransmission;
    Text Workspace = "drive";
    Text ChallengeMode = "free";
    Text ExhaustLayoutSelect = "stock";
    Text HeaderLayoutSelect = "stock";
    OrderedMap<Text> InductionModeByEngine;
    OrderedMap<ComponentMaterials> ComponentMaterialsByEngine;
    OrderedMap<Text> DurabilityModeByEngine;
    Tuning::AcousticSettings AcousticSettings;
    OrderedMap<EngineTune> EngineTuning;
    OrderedMap<GeometrySetting> EngineGeometry;
    OrderedMap<RangeControl> Ranges;  ///< by control id
    bool LifetimeSimulationEnabled = false;
    Tuning::FaultChallenge FaultChallenge;
    bool RiskOverrideActive = false;  ///< started in spite of a warning
    Text EngineState = "off";
    bool BrakeHeld = false;
    bool SlowMotion = false;
    bool Pressed = false;                  ///< start or throttle button
    OrderedMap<JsonValue> EngineProfiles;  ///< the effective profile of each engine
    double Rpm = 0;
    double EngineTemperatureC = 28;
    OrderedMap<DamageSummary> DamageByEngine;
    double PhysicsMapKpa = 101.3;
    double PhysicsVe = 0.46;
    double PhysicsBoostKpa = 0;
    double IntakeTempK = std::numeric_limits<double>::quiet_NaN();
    JsonValue DynoCurve;  ///< the last predicted curve; missing when there is none
    bool DynoRunActive = false;
    JsonValue LastRiskAssessment;  ///< missing when the start must be assessed again

private:
    TuneState(const TuneState&) = default;
};

}  // namespace Torvane::Tuning
