#include "runtime/DragOpponent.h"

#include <cmath>
#include <numbers>

#include "physics/values/Js.h"

namespace Torvane::Runtime::DragOpponent {

using Physics::JsonValue;
using namespace Physics::JsMath;
namespace Js = Physics::Js;

namespace {

constexpr double DistanceM = 400, LaunchDelayS = 0.28, ShiftDriveShare = 0.55, Calibration = 1.012, StepS = 0.004;
constexpr int MaxSteps = 60000;
constexpr double Gravity = 9.81, LightKg = 450;

bool Known(double value) { return std::isfinite(value) && value > 0; }
double Finite(double value, double fallback) { return Known(value) ? value : fallback; }

void TakeRoad(Car& car, const JsonValue& road) {
    car.RoadTraction = Js::Num(road, "traction");
    car.RoadRolling = Js::Num(road, "rolling");
    car.RoadAero = Js::Num(road, "aero");
    car.RoadGrade = Js::Num(road, "grade");
}

}  // namespace

Car CarOf(const Tuning::TuningModel& model) {
    const JsonValue& data = model.CurrentTransmission().Data;
    const JsonValue dyno = model.BuildDynoCurve();
    const Tuning::AutomaticTransmission& automatic = model.State.AutomaticTransmission;
    Car car;
    car.MassKg = Js::Num(data, "massKg");
    car.Mu = Js::Num(data, "tractionCoeff");
    car.DragArea = Js::Num(data, "dragArea");
    car.Efficiency = Js::Num(data, "efficiency");
    car.TyreCircumferenceM = Js::Num(data, "tireCircumferenceM");
    car.FinalDrive = Js::Num(data, "finalDrive");
    car.LimiterKph = Js::Num(data, "speedLimiterKph");
    car.Layout = Js::Str(data.Get("driveLayout"));
    car.FrontShare = Js::Num(data, "frontWeightShare");
    car.HOverL = Js::Num(data, "cgHeightOverWheelbase");
    const JsonValue ratios = data.Get("ratios");
    for (std::size_t i = 1; i < ratios.Count(); ++i) car.Ratios.push_back(Js::Num(ratios[i]));
    car.RedlineRpm = Js::Num(dyno, "redline");
    if (const JsonValue points = dyno.Get("points"); points.IsArray())
        for (const JsonValue& point : points.Items()) {
            car.CurveRpm.push_back(Js::Num(point, "rpm"));
            car.CurveNm.push_back(Js::Num(point, "torque"));
        }
    const Tuning::RangeControl* idle = model.Range("idleRpm");
    car.IdleRpm = idle ? idle->Number() : NaN;
    car.LaunchRpm = automatic.LaunchRpm;
    car.ShiftS = automatic.ShiftDurationMs / 1000;
    TakeRoad(car, model.CurrentRoadModel());
    return car;
}

Car FactoryCarOf(const Tuning::TuningModel& model) {
    Tuning::TuningModel factory = Tuning::TuningModel::CreateDefault(model.Catalog);
    if (factory.State.EngineType != model.State.EngineType) factory.SelectEngine(model.State.EngineType);
    Car car = CarOf(factory);
    TakeRoad(car, model.CurrentRoadModel());
    return car;
}

double Torque(const Car& car, double rpm) {
    const auto& speeds = car.CurveRpm;
    if (speeds.empty()) return 0;
    if (rpm <= speeds.front()) return car.CurveNm.front();
    for (std::size_t i = 1; i < speeds.size(); ++i) {
        if (rpm > speeds[i]) continue;
        const double width = speeds[i] - speeds[i - 1], from = car.CurveNm[i - 1], to = car.CurveNm[i];
        return width > 0 ? from + (to - from) * (rpm - speeds[i - 1]) / width : to;
    }
    return car.CurveNm.back();
}

double TractionN(const Car& car) {
    const double mu = Finite(car.Mu, 0.92) * Finite(car.RoadTraction, 1), weight = Finite(car.MassKg, 1500) * Gravity;
    const bool light = car.MassKg < LightKg;
    const std::string_view layout = car.Layout ? car.Layout->View() : light ? "rwd" : "awd";
    double force = mu * weight;
    if (layout != "fwd" && layout != "rwd") return force;
    const double front = std::isfinite(car.FrontShare) ? Clamp(car.FrontShare, 0.2, 0.8) : light ? 0.5 : 0.55;
    const double height = std::isfinite(car.HOverL) ? Clamp(car.HOverL, 0.05, 0.8) : light ? 0.45 : 0.2;
    // Accelerating moves weight to the rear axle.
    if (layout == "fwd")
        force = mu * weight * front / (1 + mu * height);
    else if (1 - mu * height > 0.001)
        force = Min(force, mu * weight * (1 - front) / (1 - mu * height));
    return light ? Min(force, weight * front / height) : force;
}

double Predict(const Car& car) {
    if (car.Ratios.empty() || car.CurveRpm.empty()) return NaN;
    for (const double needed : {car.MassKg, car.TyreCircumferenceM, car.FinalDrive, car.RedlineRpm})
        if (!Known(needed)) return NaN;
    for (const double ratio : car.Ratios)
        if (!Known(ratio)) return NaN;

    const double redline = car.RedlineRpm, idle = Finite(car.IdleRpm, 900), traction = TractionN(car);
    const double efficiency = Clamp(Finite(car.Efficiency, 0.88), 0.05, 1.5);
    const double topMs = Known(car.LimiterKph) ? car.LimiterKph / 3.6 : Infinity;
    const double aero = (Known(car.DragArea) ? car.DragArea * 0.6125 : 0.42875) * Finite(car.RoadAero, 1);
    const double launch = Clamp(Max(Finite(car.LaunchRpm, 2400), 0.45 * redline), idle + 400, Max(idle + 400, 0.82 * redline));
    const double shiftS = Clamp(Finite(car.ShiftS, 0.2), 0.02, 1.5);
    const double weight = car.MassKg * Gravity, rolling = weight * 0.014 * Finite(car.RoadRolling, 1);
    const double grade = weight * (std::isfinite(car.RoadGrade) ? car.RoadGrade : 0);
    const double wheelRadius = car.TyreCircumferenceM / (2 * std::numbers::pi),
                 rpmPerMs = 60 / car.TyreCircumferenceM * car.FinalDrive;

    double time = LaunchDelayS, distance = 0, speed = 0, shifting = 0;
    std::size_t gear = 0;
    const auto driveForce = [&](std::size_t j, double rpm, double least) {
        return rpm > redline ? 0 : efficiency * car.FinalDrive * Torque(car, Max(rpm, least)) * car.Ratios[j] / wheelRadius;
    };
    for (int step = 0; step < MaxSteps; ++step) {
        const double rpm = rpmPerMs * speed * car.Ratios[gear];
        // In first gear the clutch holds the engine at its launch speed.
        double force = driveForce(gear, rpm, gear == 0 ? launch : idle);
        if (gear + 1 < car.Ratios.size() && shifting <= 0) {
            const double next = driveForce(gear + 1, rpmPerMs * speed * car.Ratios[gear + 1], idle);
            if (rpm >= 0.985 * redline || next > force) {
                ++gear;
                force = next;
                shifting = shiftS;
            }
        }
        if (shifting > 0) force *= ShiftDriveShare;
        const double accel = (Min(force, traction) - rolling - aero * speed * speed - grade) / car.MassKg;
        speed = Max(0, speed + (speed >= topMs && accel > 0 ? 0 : accel * StepS));
        distance += speed * StepS;
        time += StepS;
        if (distance >= DistanceM) return (time - (distance - DistanceM) / speed) * Calibration;
        if (shifting > 0) shifting -= StepS;
    }
    return speed > 0.05 ? (time + (DistanceM - distance) / speed) * Calibration : Infinity;
}

double Pace(DragOpponentKind kind, double predicted, double random) {
    return predicted * (kind == DragOpponentKind::Mirror ? 1 + 0.04 * random : 0.99 + 0.05 * random);
}

}  // namespace Torvane::Runtime::DragOpponent
