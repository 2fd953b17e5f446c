#include <cmath>

#include "physics/simulation/Lag.h"
#include "physics/simulation/Simulation.h"

namespace Torvane::Physics {

using namespace JsMath;

namespace {

constexpr double AmbientC = 25;
constexpr double HeatJPerKgK = 7;        // heat that warms the brakes, for each kilogram of the vehicle
constexpr double CoolStill = 1.0 / 240;  // 1/s
constexpr double CoolPerMs = 0.00042;    // 1/s for each m/s
constexpr double FadeFromC = 550, FadeFullC = 800;
constexpr double HotC = 590, CooledC = 490;  // where the driver is told
constexpr double StrongestScale = 1.25;

}  // namespace

double Simulation::AppBrakeFade(double tempC) { return 1 - 0.5 * Smoothstep(tempC, FadeFromC, FadeFullC); }

double Simulation::appBrakeScale() const {
    if (!_config.AppBehavior.Brakes) return 1;
    const double force = _config.Transmission.BrakeForce;
    const double strength = IsFinite(force) ? Clamp(force, 40, 160) / 100 : 1;
    return strength * AppBrakeFade(_appBrakeTempC);
}

double Simulation::appBrakeMost() const { return Min(_appBrakeNow, StrongestScale); }

void Simulation::appBrakeHeat(double dt, double forceN, double speedMs, double massKg) {
    if (!(massKg > 0) || !_config.AppBehavior.Brakes || !IsFinite(forceN) || !IsFinite(speedMs)) return;
    const double speed = std::abs(speedMs);
    _appBrakeTempC += speed * Max(0, forceN) * dt / (massKg * HeatJPerKgK);
    _appBrakeTempC -= Lag(dt * (CoolPerMs * speed + CoolStill), 1) * (_appBrakeTempC - AmbientC);
    if (!_appBrakeHot && _appBrakeTempC > HotC) {
        _appBrakeHot = true;
        setPresetStatus("刹车过热：制动力下降，少踩刹车让它凉一凉");
    } else if (_appBrakeHot && _appBrakeTempC < CooledC) {
        _appBrakeHot = false;
        setPresetStatus("刹车凉下来了：制动力恢复");
    }
}

void Simulation::appBrakeCool() {
    _appBrakeTempC = AmbientC;
    _appBrakeHot = false;
}

}  // namespace Torvane::Physics
