#include <cmath>
#include <numbers>

#include "physics/simulation/Lag.h"
#include "physics/simulation/Simulation.h"

namespace Torvane::Physics {

using JsMath::Clamp, JsMath::Max, JsMath::Min, JsMath::Or, JsMath::Smoothstep;

namespace {

constexpr double StoichAfr = 14.5;
constexpr double SmokeLambda = 1.25;  ///< a richer mixture smokes
constexpr double MaxLambda = 9.9;     ///< shown without fuel
constexpr double DroopShare = 0.04;   ///< of the redline, over which the governor takes the fuel away
constexpr double EgrShare = 0.18;     ///< most exhaust gas that is led back

}  // namespace

double Simulation::appDieselMapKpaAt(double rpmValue) const {
    const double r = Clamp(Max(0, rpmValue) / Max(1, operatingRedline()), 0, 1);
    const bool blocked = appActiveFault() == Fault::IntakeBlock && JsMath::IsFinite(_appFaultAirRatio) && _appFaultAirRatio > 0;
    return (blocked ? _appFaultAirRatio : 1) * (101.3 - 2.5 * r * r + Max(0, Or(_physicsState.BoostKpa, 0)));
}

double Simulation::appDieselAirAt(double rpmValue) const {
    if (!(rpmValue > 80)) return 0;
    const double r = Clamp(rpmValue / Max(1, operatingRedline()), 0, 1);
    const double ve = (_config.Induction.Turbo ? 0.9 : 0.85) - 0.05 * r * r;
    const double volumeM3S = Max(0.05, _config.Geometry->PhysicalDisplacementL) / 1000 * rpmValue / 120 * ve;
    const double intakeK = 303 + 0.12 * Max(0, Or(_physicsState.BoostKpa, 0));
    return appDieselMapKpaAt(rpmValue) * volumeM3S * 1000 / (intakeK * 287.05);
}

double Simulation::appDieselTorqueNm(double torqueNm, double rpmValue, double redline) const {
    const double governed = (1 - Smoothstep(rpmValue, (1 - DroopShare) * redline, redline)) * torqueNm;
    const double omega = rpmValue * std::numbers::pi / 30;
    const double air = appDieselAirAt(rpmValue);
    if (omega <= 0 || governed <= 0 || air <= 0) return governed;
    const FuelLosses losses = appFuelLosses(rpmValue, true);
    const double fuel = air / (StoichAfr * SmokeLambda);
    return Min(governed, Max(0, (fuel * losses.EtaMax * losses.LhvJkg - losses.LossW) / omega));
}

void Simulation::appDieselPublish(double dt) {
    const bool turning = running() || coasting();
    const bool burning = running() && !_engineFlow.FuelCut;
    const double air = turning ? appDieselAirAt(_rpm) : 0;
    const double fuel = burning ? appBsfcFuelKgS() : 0;
    const double lambda = fuel > 0 && air > 0 ? Clamp(air / (fuel * StoichAfr), SmokeLambda, MaxLambda) : MaxLambda;
    const double recirculated = fuel > 0 && _config.Induction.Turbo ? EgrShare * Smoothstep(lambda, 1.35, 1.9) : 0;
    _engineFlow.Lambda = fuel > 0 && air > 0 ? Clamp(lambda * (1 - recirculated), SmokeLambda, MaxLambda) : MaxLambda;
    _engineFlow.FuelKgS = fuel;
    _appDieselFreshAirKgS = air * (1 - recirculated);
    _appDieselMapKpa = turning ? appDieselMapKpaAt(_rpm) : 101.3;

    const double ambient = JsMath::IsFinite(_systemsConfig.AmbientTempC) ? _systemsConfig.AmbientTempC : 25;
    double target = ambient + (turning ? 10 : 0);
    if (burning) {
        const double r = Clamp(_rpm / Max(1, operatingRedline()), 0, 1);
        target = ambient + 40 + 880 / lambda * (0.92 + 0.12 * r);
    }
    if (!JsMath::IsFinite(_appDieselEgtC)) _appDieselEgtC = ambient;
    _appDieselEgtC += (target - _appDieselEgtC) * Lag(Max(0, dt), target > _appDieselEgtC ? 0.8 : 3);
}

}  // namespace Torvane::Physics
