#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/Chance.h"
#include "tuning/model/TuningModel.h"

namespace Torvane::Tuning {

/// The whole configuration of a simulation: the tune's, and with it what the app adds, as the switches of its behaviour,
/// the tank and a hidden fault that this engine can show.
class BridgeConfiguration {
public:
    /// The model must outlive it.
    explicit BridgeConfiguration(TuningModel& model) : Model(model) {}

    TuningModel& Model;

    bool SportLimiter = true;
    bool DragAutoLift = true;
    void SetFuelCapacityLiters(std::optional<double> liters);
    std::optional<double> FuelCapacityLiters() const { return _fuelCapacityLiters; }
    void SetInfiniteFuel(bool on);
    bool InfiniteFuel() const { return _infiniteFuel; }

    JsonValue SimulationConfiguration();

    static bool IsTorqueConverterGearbox(std::string_view label);
    static bool IsPowerShiftGearbox(std::string_view label);
    static bool IsDieselEngine(const JsonValue& config);
    std::optional<Text> GearboxLabel(const JsonValue& config) const;
    /// The faults that this engine can show.
    std::vector<Text> AppFaultPool() { return AppFaultPool(Model.Configuration()); }
    std::vector<Text> AppFaultPool(const JsonValue& config) const;
    /// Replaces the hidden fault when the engine can no longer show it; true when it did.
    bool AppKeepFaultPossible(const JsonValue& config);
    /// Draws the new fault.
    Chance AppFaultRandom;

private:
    JsonValue AppBehavior(const JsonValue& config);

    bool _tankSettingsUsed = false, _infiniteFuel = false;
    std::optional<double> _fuelCapacityLiters;
};

}  // namespace Torvane::Tuning
