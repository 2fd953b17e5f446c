#include "physics/simulation/AirPath.h"

#include <cmath>

#include "physics/simulation/Induction.h"
#include "physics/simulation/Lag.h"
#include "physics/simulation/Members.h"
#include "physics/simulation/Simulation.h"

namespace Torvane::Physics {

using JsMath::Clamp, JsMath::Max, JsMath::Or, JsMath::Smoothstep;

template <class Self, class Visitor>
void EngineFlowState::Members(Self& self, Visitor& member) {
    member("throttle", self.Throttle);
    member("throttleArea", self.ThrottleArea);
    member("throttleCommand", self.ThrottleCommand);
    member("throttleAngleDeg", self.ThrottleAngleDeg);
    member("throttleClosingRate", self.ThrottleClosingRate);
    member("idleSetpoint", self.IdleSetpoint);
    member("rpmFraction", self.RpmFraction);
    member("turboSpool", self.TurboSpool);
    if (self.IsFull) {
        member("primaryTurboSpool", self.PrimaryTurboSpool);
        member("secondaryTurboSpool", self.SecondaryTurboSpool);
        member("activeTurbos", self.ActiveTurbos);
    }
    member("superchargerDrive", self.SuperchargerDrive);
    if (self.IsFull) {
        member.IfPresent("inductionMode", self.InductionMode);
        member.IfPresent("inductionLabel", self.InductionLabel);
        member.IfPresent("inductionType", self.InductionType);
        member("inductionTorqueFactor", self.InductionTorqueFactor);
        member("parasiticTorqueNm", self.ParasiticTorqueNm);
    }
    member("volumetricEfficiency", self.VolumetricEfficiency);
    member("mapKpa", self.MapKpa);
    if (self.IsFull) member("intakeTempK", self.IntakeTempK);
    member("intakeVolumeLpm", self.IntakeVolumeLpm);
    if (self.IsFull) {
        member("intakeResonanceHz", self.IntakeResonanceHz);
        member("intakePulseDrive", self.IntakePulseDrive);
    }
    member("airKgS", self.AirKgS);
    member("lambda", self.Lambda);
    member("fuelKgS", self.FuelKgS);
    member("exhaustKgS", self.ExhaustKgS);
    member("fuelCut", self.FuelCut);
    member("flowDrive", self.FlowDrive);
    member("pulseDrive", self.PulseDrive);
    member("bovEnergy", self.BovEnergy);
    if (self.IsFull) {
        member("roadNoise", self.RoadNoise);
        member("roadLoad", self.RoadLoad);
    }
    member("engineBrakeLoad", self.EngineBrakeLoad);
    member("drivelineMechanicalLoad", self.DrivelineMechanicalLoad);
    member("torsionRpm", self.TorsionRpm);
    member("lashEnergy", self.LashEnergy);
    member("damageFactor", self.DamageFactor);
    member("knock", self.Knock);
    member.IfPresent("geometry", self.Geometry);
    member.IfTrue("limiterFuelCut", self.LimiterFuelCut);
    member.IfPresent("estimatedEgt", self.EstimatedEgt);
    if (self.HasAfterfire) {
        member("afterfireFuelMgS", self.AfterfireFuelMgS);
        member("afterfireReadiness", self.AfterfireReadiness);
        member("exhaustO2", self.ExhaustO2);
        member("exhaustEgtC", self.ExhaustEgtC);
        member("afterfireEnergy", self.AfterfireEnergy);
        member("afterfireEvents", self.AfterfireEvents);
    }
}
JsonValue EngineFlowState::ToJson() const { return WriteMembers(*this); }
EngineFlowState EngineFlowState::FromJson(const JsonValue& v) {
    EngineFlowState flow;
    flow.IsFull = v.Has("inductionType") || v.Has("intakeTempK");
    flow.HasAfterfire = v.Has("afterfireFuelMgS");
    MemberReader reader{v};
    Members(flow, reader);
    return flow;
}

namespace {

constexpr double AtmosphereKpa = 101.3;
constexpr double TurboLeakBoostShare = 0.55;
constexpr double TurboLeakSpoolScale = 1.8;

/// What turns needs time to follow, s.
double InertiaTau(double target, double value, const BoostProfile& boost) {
    return target < value ? boost.FallTau.value_or(0.09) : boost.RiseTau.value_or(0.18);
}
/// The manifold empties faster than it fills, s.
double ManifoldTau(double target, double value) { return target < value ? 0.028 : 0.06; }

}  // namespace

double Simulation::intakeRunnerLengthM() const { return 0.18 + 0.48 * ControlsState::Fraction(_controls.IntakeLength); }

std::optional<InductionSwap> Simulation::inductionSwap() const {
    const AppBehaviorConfig& behavior = _config.AppBehavior;
    if (!behavior.TuningRealism) return std::nullopt;
    return InductionSwap{.StockBoostKpa = behavior.RealismStockBoostKpa,
                         .CompressionRatio = _config.Geometry->CompressionRatio,
                         .Octane = behavior.IsDiesel(_config.Profile) ? JsMath::Infinity : _controls.FuelQuality};
}

bool Simulation::factoryInduction() const {
    return _config.AppBehavior.TuningRealism && _config.Induction.Mode == _config.Induction.SourceMode;
}

void Simulation::updateEnginePhysics(double dt) {
    const InductionConfig& induction = _config.Induction;
    const bool live = running() || coasting();
    const double idle = _controls.IdleRpm;
    EngineFlowState& flow = _engineFlow;
    flow.EstimatedEgt.reset();
    flow.LimiterFuelCut = _limiterFuelCut;
    flow.IsFull = true;
    flow.HasAfterfire = false;
    flow.Throttle = _throttleState.Plate;
    flow.ThrottleArea = _throttleState.Area;
    flow.ThrottleCommand = _throttleState.Command;
    flow.ThrottleAngleDeg = _throttleState.AngleDeg;
    flow.ThrottleClosingRate = _throttleState.ClosingRate;
    flow.IdleSetpoint = _throttleState.IdleSetpoint;
    flow.RpmFraction = live ? Clamp((_rpm - idle) / (operatingRedline() - idle), 0, 1) : 0;
    flow.InductionMode = induction.Mode;
    flow.InductionLabel = induction.Label;
    flow.InductionType = induction.Turbo ? Text("turbo") : induction.Supercharger ? Text("supercharger") : Text("na");
    flow.RoadNoise = Or(_drivetrain.RoadNoise, 0);
    flow.RoadLoad = Or(_drivetrain.RoadLoad, 0);
    flow.EngineBrakeLoad = Or(_physicsState.EngineBrakeLoad, 0);
    flow.DrivelineMechanicalLoad = Or(_physicsState.DrivelineMechanicalLoad, 0);
    flow.TorsionRpm = _drivetrain.TorsionRpm;
    flow.LashEnergy = _drivetrain.LashEnergy;
    flow.DamageFactor = _damage->OutputFactor;
    flow.Knock = _damage->Knock;
    flow.Geometry = currentGeometry();

    const double load = std::pow(flow.ThrottleArea, induction.Turbo ? 0.72 : induction.Supercharger ? 0.66 : 0.82);
    updateBoost(dt);
    flow.SuperchargerDrive = live && induction.Supercharger ? Clamp(0.1 + 0.28 * flow.RpmFraction + 0.66 * load, 0, 1) : 0;
    updateManifold(dt, load);
    updateVolumetricEfficiency(dt);
    updateIntakeAir();
    updateFuel(dt);
    for (double EngineFlowState::*number : {&EngineFlowState::Throttle,
                                            &EngineFlowState::ThrottleArea,
                                            &EngineFlowState::ThrottleCommand,
                                            &EngineFlowState::ThrottleAngleDeg,
                                            &EngineFlowState::ThrottleClosingRate,
                                            &EngineFlowState::IdleSetpoint,
                                            &EngineFlowState::RpmFraction,
                                            &EngineFlowState::TurboSpool,
                                            &EngineFlowState::SuperchargerDrive,
                                            &EngineFlowState::VolumetricEfficiency,
                                            &EngineFlowState::MapKpa,
                                            &EngineFlowState::IntakeVolumeLpm,
                                            &EngineFlowState::AirKgS,
                                            &EngineFlowState::Lambda,
                                            &EngineFlowState::FuelKgS,
                                            &EngineFlowState::ExhaustKgS,
                                            &EngineFlowState::FlowDrive,
                                            &EngineFlowState::PulseDrive,
                                            &EngineFlowState::BovEnergy,
                                            &EngineFlowState::EngineBrakeLoad,
                                            &EngineFlowState::DrivelineMechanicalLoad,
                                            &EngineFlowState::TorsionRpm,
                                            &EngineFlowState::LashEnergy,
                                            &EngineFlowState::DamageFactor,
                                            &EngineFlowState::Knock,
                                            &EngineFlowState::IntakeResonanceHz,
                                            &EngineFlowState::IntakePulseDrive})
        if (!JsMath::IsFinite(flow.*number)) flow.*number = 0;
}

void Simulation::updateBoost(double dt) {
    static const BoostProfile NoBoost;
    const InductionConfig& induction = _config.Induction;
    const BoostProfile& boost = induction.Turbo ? induction.Boost : induction.Supercharger ? *induction.Supercharger : NoBoost;
    EngineFlowState& flow = _engineFlow;
    const double f = flow.RpmFraction;
    const double area = flow.ThrottleArea;
    // The four turbochargers of a sequential system work in two pairs.
    const bool quad = induction.Turbo && induction.TurboSystem == "sequentialQuad";
    const double primary = quad ? Smoothstep(f, 0.03, 0.22) * Smoothstep(area, 0.06, 0.5) : 0;
    const double secondary = quad ? Smoothstep(f, 0.33, 0.61) * Smoothstep(area, 0.34, 0.78) : 0;
    double target = 0;
    if (quad) {
        const double share = induction.QuadPrimaryShare.value_or(0.48);
        target = induction.MaxBoostKpa * (primary * share + secondary * (1 - share));
    } else if (induction.Turbo) {
        target = induction.MaxBoostKpa * TurboBuildUp(boost, f, area);
    }
    if (!JsMath::Truthy(target))
        target = induction.Supercharger ? induction.MaxBoostKpa * SuperchargerBuildUp(boost, f, area) : 0;

    double& kpa = _physicsState.BoostKpa;
    const double healthyTarget = target;
    const bool leaks = induction.Turbo && appActiveFault() == Fault::TurboLeak;
    if (leaks) target *= TurboLeakBoostShare;
    const double tau = InertiaTau(target, kpa, boost) * (leaks && !(target < kpa) ? TurboLeakSpoolScale : 1);
    kpa += (target - kpa) * Lag(dt, Max(0.008, tau));
    double& healthyKpa = _appNominalBoostKpa;
    if (appActiveFault() == Fault::None)
        healthyKpa = kpa;
    else
        healthyKpa += (healthyTarget - healthyKpa) * Lag(dt, Max(0.008, InertiaTau(healthyTarget, healthyKpa, boost)));

    flow.TurboSpool = induction.Turbo ? Clamp(kpa / Max(1, induction.MaxBoostKpa), 0, 1) : 0;
    flow.PrimaryTurboSpool = quad ? primary : flow.TurboSpool;
    flow.SecondaryTurboSpool = secondary;
    flow.ActiveTurbos = !induction.Turbo ? 0
                        : quad           ? JsMath::Round(2 * primary) + JsMath::Round(2 * secondary)
                                         : JsMath::Round(flow.TurboSpool * induction.TurboCount);
    flow.InductionTorqueFactor = InductionTorqueFactor(induction, f, area, kpa, inductionSwap());
    flow.ParasiticTorqueNm = SuperchargerParasiticTorque(induction, f, area, factoryInduction() && !_config.Profile.OpenTuned);
    flow.BovEnergy = 0;
    if (induction.HasBov) {
        const double full = Max(induction.BovThresholdKpa + 1, induction.MaxBoostKpa);
        flow.BovEnergy = Clamp(Smoothstep(flow.ThrottleClosingRate, 0.1, 0.42) *
                                   Smoothstep(kpa, induction.BovThresholdKpa, full) * (1 - Smoothstep(area, 0.28, 0.65)),
                               0, 1);
    }
}

void Simulation::updateManifold(double dt, double load) {
    const InductionConfig& induction = _config.Induction;
    const double f = _engineFlow.RpmFraction;
    double target = AtmosphereKpa;
    double healthyTarget = AtmosphereKpa;
    if (running() || coasting()) {
        if (induction.Forced) {
            const double base = 27 + 74 * load - 9 * f * (1 - load);
            target = Clamp(base + _physicsState.BoostKpa, 22, induction.MaxMapKpa);
            healthyTarget = Clamp(base + _appNominalBoostKpa, 22, induction.MaxMapKpa);
        } else {
            const double suction = 7 * f * (1 - load);
            target = healthyTarget = Clamp(25 + 76 * std::pow(_engineFlow.ThrottleArea, 0.78) - suction, 24, AtmosphereKpa);
        }
        if (appActiveFault() == Fault::IntakeBlock) {
            const double flow = load * Clamp(_rpm / Max(1, operatingRedline()), 0, 1);
            target *= 1 - 0.4 * flow * flow;
        }
    }
    double& kpa = _physicsState.MapKpa;
    double& healthyKpa = _appNominalMapKpa;
    kpa += (target - kpa) * Lag(dt, ManifoldTau(target, kpa));
    if (appActiveFault() == Fault::None) {
        healthyKpa = kpa;
        _appFaultAirRatio = 1;
    } else {
        healthyKpa += (healthyTarget - healthyKpa) * Lag(dt, ManifoldTau(healthyTarget, healthyKpa));
        _appFaultAirRatio = Clamp(kpa / Max(1, healthyKpa), 0.2, 1.5);
    }
    _engineFlow.MapKpa = kpa;
}

void Simulation::updateVolumetricEfficiency(double dt) {
    const InductionConfig& induction = _config.Induction;
    const GeometryConfig& geometry = *_config.Geometry;
    const double area = _engineFlow.ThrottleArea;
    const auto rise = [f = _engineFlow.RpmFraction](double from, double to) { return Smoothstep(f, from, to); };
    double target = induction.Forced ? 0.46 : 0.43;
    if (running() || coasting()) {
        const double bore = 0.055 * (geometry.BoreRatio - 1) * rise(0.3, 0.9);
        const double stroke = 0.075 * (geometry.StrokeRatio - 1) * rise(0.55, 1);
        const double shape = Clamp(1 + bore - stroke, 0.91, 1.09);
        if (induction.Turbo)
            target = Clamp(shape * (0.04 * area + 0.46 + 0.45 * rise(0.03, 0.7) - 0.12 * rise(0.85, 1)), 0.38, 1.02);
        else if (induction.Supercharger)
            target = Clamp(shape * (0.05 * area + 0.5 + 0.43 * rise(0.02, 0.58) - 0.1 * rise(0.78, 1)), 0.42, 1.06);
        else
            target =
                Clamp(shape * (0.43 + 0.47 * rise(0.05, 0.68) + 0.14 * area * rise(0.42, 0.9) - 0.06 * rise(0.97, 1)), 0.4, 1.08);
    }
    _physicsState.Ve += (target - _physicsState.Ve) * Lag(dt, 0.12);
    _engineFlow.VolumetricEfficiency = _physicsState.Ve;
}

void Simulation::updateIntakeAir() {
    const ProfileConfig& profile = _config.Profile;
    const InductionConfig& induction = _config.Induction;
    EngineFlowState& flow = _engineFlow;
    const double area = flow.ThrottleArea;
    const double intercooler = profile.OpenTuned ? Max(0, _config.EngineBuild.IntercoolerEfficiency) : 0;
    const double throttleHeat = induction.Turbo ? 12 : induction.Supercharger ? 18 : 7;
    flow.IntakeTempK = (0.45 * _physicsState.BoostKpa + area * throttleHeat) / (1 + 2.4 * intercooler) + 300;
    flow.IntakeVolumeLpm = 0;
    if ((running() || coasting()) && _rpm > 80)
        flow.IntakeVolumeLpm =
            _config.Geometry->SynthesisDisplacementL * _rpm * (profile.IsRotary() ? 1 : 0.5) * flow.VolumetricEfficiency;
    const double soundMs = std::sqrt(401.87 * flow.IntakeTempK);
    flow.IntakeResonanceHz =
        Clamp((0.1 * area + 0.76 + 0.34 * flow.RpmFraction) * soundMs / (4 * intakeRunnerLengthM()), 105, 1800);
    flow.AirKgS = flow.MapKpa * 1000 / (flow.IntakeTempK * 287.05) * flow.IntakeVolumeLpm / 60000;
    flow.IntakePulseDrive = Clamp((0.76 * area + 0.24) * std::pow(Max(1e-4, flow.AirKgS / profile.FlowReference), 0.52), 0, 1.4);
}

void Simulation::updateFuel(double dt) {
    const ProfileConfig& profile = _config.Profile;
    EngineFlowState& flow = _engineFlow;
    const double area = flow.ThrottleArea;
    const bool overrun = _engineState == "on" && flow.ThrottleCommand < 0.012 && flow.Throttle < 0.04 &&
                         _rpm > _controls.IdleRpm + 1100 && _controls.Gear != 0;
    flow.FuelCut = coasting() || _limiterFuelCut || overrun;
    double lambda = 1;
    if (!flow.FuelCut)
        lambda = _config.Induction.Forced ? Clamp(0.99 - 0.12 * area - 0.05 * _physicsState.BoostKpa / 42, 0.8, 1)
                                          : Clamp(0.99 - 0.1 * area - 0.03 * flow.RpmFraction, 0.86, 1);
    flow.Lambda = appFuelStarveLambda(dt, flow.FuelCut, lambda, flow.RpmFraction, area);
    flow.FuelKgS = flow.FuelCut ? 0 : flow.AirKgS / (flow.Lambda * 14.7);
    flow.ExhaustKgS = flow.AirKgS + flow.FuelKgS;
    flow.FlowDrive = std::pow(Clamp(flow.ExhaustKgS / profile.FlowReference, 0, 1), 0.55);
    const double firingsPerS = Max(1, _rpm / 60 * profile.FiringsPerRevolution());
    const double pulse = flow.ExhaustKgS / firingsPerS / profile.PulseReference * (0.45 * flow.MapKpa / 100 + 0.55);
    flow.PulseDrive = flow.FuelCut ? 0.1 : Max(0.12, std::pow(Clamp(pulse, 0, 1.25), 0.65));
}

}  // namespace Torvane::Physics
