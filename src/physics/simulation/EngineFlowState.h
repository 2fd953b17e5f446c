#pragma once

#include <optional>

#include "physics/simulation/EngineOutput.h"
#include "physics/simulation/GeometryView.h"

namespace Torvane::Physics {

/// What flows through the engine from the throttle to the tail pipe.
struct EngineFlowState {
    double Throttle = 0;             ///< plate opening, 0..1
    double ThrottleArea = 0;         ///< 0..1
    double ThrottleCommand = 0;      ///< the driver's, 0..1
    double ThrottleAngleDeg = 0;     ///< degrees
    double ThrottleClosingRate = 0;  ///< openings a second
    double IdleSetpoint = 900;       ///< rpm
    double RpmFraction = 0;          ///< from idle to redline, 0..1
    double TurboSpool = 0;           ///< boost over the greatest boost, 0..1
    double SuperchargerDrive = 0;    ///< 0..1
    double VolumetricEfficiency = 0;
    double MapKpa = AtmosphereKpa;  ///< absolute, kPa
    double IntakeVolumeLpm = 0;     ///< l/min
    double AirKgS = 0;              ///< kg/s
    double Lambda = 1;
    double FuelKgS = 0;     ///< kg/s
    double ExhaustKgS = 0;  ///< kg/s
    bool FuelCut = false;
    double FlowDrive = 0;  ///< of the exhaust, 0..1
    double PulseDrive = 0;
    double BovEnergy = 0;                ///< blow-off valve, 0..1
    double EngineBrakeLoad = 0;          ///< 0..1
    double DrivelineMechanicalLoad = 0;  ///< 0..1
    double TorsionRpm = 0;               ///< rpm
    double LashEnergy = 0;
    double DamageFactor = 1;  ///< on the output
    double Knock = 0;         ///< 0..1

    bool IsFull = false;             ///< the fields down to Geometry are known
    double PrimaryTurboSpool = 0;    ///< 0..1
    double SecondaryTurboSpool = 0;  ///< 0..1
    double ActiveTurbos = 0;
    double InductionTorqueFactor = 0;
    double ParasiticTorqueNm = 0;  ///< of the supercharger, N·m
    Text InductionMode;
    Text InductionLabel;
    Text InductionType;                ///< "turbo", "supercharger" or "na"
    double IntakeTempK = JsMath::NaN;  ///< K
    double IntakeResonanceHz = 0;      ///< Hz
    double IntakePulseDrive = 0;
    double RoadNoise = 0;  ///< 0..1
    double RoadLoad = 0;
    std::optional<GeometryView> Geometry;

    bool HasAfterfire = true;       ///< the fields of the exhaust are known
    double AfterfireFuelMgS = 0;    ///< unburnt, mg/s
    double AfterfireReadiness = 0;  ///< 0..1
    double ExhaustO2 = 0.21;        ///< volume fraction
    double ExhaustEgtC = 28;        ///< °C
    double AfterfireEnergy = 0;
    double AfterfireEvents = 0;

    std::optional<double> EstimatedEgt;  ///< by the wear model, °C
    bool LimiterFuelCut = false;

    JsonValue ToJson() const;
    static EngineFlowState FromJson(const JsonValue& v);
    template <class Self, class Visitor>
    static void Members(Self& self, Visitor& member);
};

}  // namespace Torvane::Physics
