#pragma once

#include "base/Text.h"
#include "physics/simulation/EngineOutput.h"

namespace Torvane::Tuning {

/// What the app lays over the base behaviour of data, tune and simulation, each part with its switch. Chosen when the
/// catalogue is loaded, never changed afterwards.
struct TuningSwitches {
    bool OpenCalibration = false;
    bool BoostFix = false;
    bool TractorFix = false;
    bool ShiftSchedule = false;
    bool CoolingFix = false;
    bool EngineBrakeFix = false;
    bool TractionFix = false;
    bool LaunchFix = false;
    bool ExhaustTempFix = false;
    bool BsfcFuel = false;
    bool CatalogDataFix = false;
    bool TorqueCurveFix = false;
    bool PerformanceDataFix = false;
    bool MetricPs = false;
    bool CustomLayoutRules = false;
    bool RotaryEquivalentDisplacement = false;
    bool SmallDataFix = false;
    bool WearFix = false;
    bool FaultFix = false;
    bool DownshiftAfterfire = false;
    bool RotaryOpenTuning = false;
    bool DieselModel = false;
    bool TuningRealism = false;
    bool LibraryCompletion = false;
    bool InputLimits = false;
    bool QuickStart = false;
    bool DragOpponent = false;
    bool NoDownhill = false;
    bool LibraryAdditions = false;
    bool Brakes = false;
    bool DamageSwitch = false;

    static constexpr double QuickStartFactor = 0.55;
    static constexpr int MaxForwardGears = 20;
    static constexpr double MaxTypedValue = 1e9;
    static constexpr Text TooLargeMessage = "数值太大：最多 10 亿";

    /// How long the start button is held, in ms, for a stored time.
    double StartHoldMs(double webMs) const;
    bool TooLarge(double value) const;
    /// Engine temperature above which the predicted output falls, °C.
    double DerateOnsetC() const { return CoolingFix ? 118 : 104; }
    /// rpm × N·m / this = PS.
    double PsDivisor() const { return MetricPs ? 7023.5 : Physics::RpmNmPerPs; }
};

}  // namespace Torvane::Tuning
