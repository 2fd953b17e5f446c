#pragma once

#include <optional>
#include <vector>

#include "physics/simulation/VehicleModel.h"
#include "physics/values/JsMath.h"
#include "tuning/model/TuningModel.h"

namespace Torvane::Runtime {

/// Whose car races: the factory's, or a twin of the user's.
enum class DragOpponentKind { Factory, Mirror };

/// Predicts the time over 400 m that the opponent of a drag race runs to.
namespace DragOpponent {

/// The race, and how the opponent drives it: it moves off after a delay, and keeps a share of its force while shifting.
inline constexpr double DistanceM = Physics::DragRaceM, LaunchDelayS = 0.28, ShiftDriveShare = 0.55;
/// The predicted time is multiplied by it.
inline constexpr double Calibration = 1.012;
inline constexpr double StepS = 0.004;
inline constexpr int MaxSteps = 60000;

/// NaN is "not known".
struct Car {
    double MassKg = Physics::JsMath::NaN;
    bool NamedMotorcycle = false;  ///< by the data, whatever its mass
    double Mu = Physics::JsMath::NaN;
    double DragArea = Physics::JsMath::NaN;  ///< m²
    double Efficiency = Physics::JsMath::NaN;
    double TyreCircumferenceM = Physics::JsMath::NaN;
    double FinalDrive = Physics::JsMath::NaN;
    double LimiterKph = Physics::JsMath::NaN;
    double RedlineRpm = Physics::JsMath::NaN;
    double IdleRpm = Physics::JsMath::NaN;
    double LaunchRpm = Physics::JsMath::NaN;
    double ShiftS = Physics::JsMath::NaN;
    double RoadTraction = 1, RoadRolling = 1, RoadAero = 1;
    double RoadGrade = 0;  ///< rise over run
    /// First gear first.
    std::vector<double> Ratios;
    /// The torque at full load, by rising speed.
    std::vector<double> CurveRpm, CurveNm;
    std::optional<Physics::DriveLayout> Layout;
    double FrontShare = Physics::JsMath::NaN;  ///< of the weight
    double HOverL = Physics::JsMath::NaN;      ///< height of the centre of gravity over the wheelbase
};

/// The value when it is finite and above 0.
double Finite(double value, double fallback);

Car CarOf(const Tuning::TuningModel& model);
/// The factory's car with the user's engine, on the user's road.
Car FactoryCarOf(const Tuning::TuningModel& model);
/// The largest force that the tyres transmit, N.
double TractionN(const Car& car);
/// N·m at full load.
double Torque(const Car& car, double rpm);
/// Seconds; NaN for a car that lacks something, infinite for one that never arrives.
double Predict(const Car& car);
/// What the opponent makes of a prediction, with a draw from 0 to 1.
double Pace(DragOpponentKind kind, double predicted, double random);

}  // namespace DragOpponent

}  // namespace Torvane::Runtime
