#include "tuning/model/TuningAppBehavior.h"

#include "base/Rounding.h"

namespace Torvane::Tuning {

namespace {

using B = TuningAppBehavior;

constexpr bool B::*Switches[] = {
    &B::OpenCalibration,    &B::BoostFix,       &B::TractorFix,        &B::ShiftSchedule,
    &B::CoolingFix,         &B::EngineBrakeFix, &B::TractionFix,       &B::LaunchFix,
    &B::ExhaustTempFix,     &B::BsfcFuel,       &B::CatalogDataFix,    &B::TorqueCurveFix,
    &B::PerformanceDataFix, &B::MetricPs,       &B::CustomLayoutRules, &B::RotaryEquivalentDisplacement,
    &B::SmallDataFix,       &B::WearFix,        &B::FaultFix,          &B::DownshiftAfterfire,
    &B::RotaryOpenTuning,   &B::DieselModel,    &B::TuningRealism,     &B::LibraryCompletion,
    &B::InputLimits,        &B::QuickStart,     &B::DragOpponent,      &B::NoDownhill,
    &B::LibraryAdditions,   &B::Brakes,         &B::DamageSwitch,
};
static_assert(sizeof(TuningAppBehavior) == std::size(Switches));

}  // namespace

TuningAppBehavior TuningAppBehavior::App() {
    TuningAppBehavior app;
    for (const auto flag : Switches) app.*flag = true;
    return app;
}

double TuningAppBehavior::StartHoldMs(double webMs) const { return QuickStart ? RoundHalfEven(webMs * QuickStartFactor) : webMs; }

bool TuningAppBehavior::TooLarge(double value) const { return InputLimits && std::fabs(value) > MaxTypedValue; }

}  // namespace Torvane::Tuning
