#pragma once

#include <array>

#include "runtime/SimFrame.h"

namespace Torvane::Audio {

/// What the sound needs of a published frame. Holds its cylinders in place, so that copying allocates nothing.
struct AudioFrameData {
    static constexpr int MaxCylinders = 64;

    double SimTimeMs = 0;
    double Session = 0;
    Physics::EngineStateKind State = Physics::EngineStateKind::Off;
    float Rpm = 0, IdleRpm = 0, Redline = 0, IdleSetpoint = 0;
    float ThrottleArea = 0, ThrottleCommand = 0;  ///< 0..1
    float ThrottleClosingRate = 0;                ///< openings a second
    float MapKpa = 0, BoostKpa = 0;
    float AirKgS = 0;
    float FlowDrive = 0, PulseDrive = 0;  ///< of the exhaust
    float Lambda = 0;
    bool FuelCut = false, LimiterFuelCut = false;
    float RevLimiter = 0;                                                  ///< its indicator, 0..1
    float TurboSpool = 0, PrimaryTurboSpool = 0, SecondaryTurboSpool = 0;  ///< 0..1
    float SuperchargerDrive = 0, BovEnergy = 0;                            ///< 0..1
    float AfterfireReadiness = 0;                                          ///< 0..1
    float AfterfireFuelMgS = 0, AfterfireEnergy = 0;
    float ExhaustEgtC = 0;
    float ExhaustO2 = 0;             ///< volume fraction
    float Flame = 0, PipeFlash = 0;  ///< behind the tail pipe
    float Gear = 0, Clutch = 0, SpeedKph = 0;
    float ShiftTorqueCut = 0;  ///< 0..1
    float ShiftJolt = 0;
    float EngineBrakeLoad = 0, Load = 0;  ///< 0..1
    float TorqueNm = 0;
    float Knock = 0, DamageFactor = 0;
    float Pops = 0, PopsDensity = 0;  ///< the user's setting, %
    int CylinderCount = 0;
    std::array<float, MaxCylinders> CylEnergy{}, CylBurn{};
    std::array<bool, MaxCylinders> CylFuelCut{};

    void CopyFrom(const Runtime::SimFrame& frame);
    /// Becomes what lies between two frames, t from 0 to 1. What cannot be between changes halfway.
    void Lerp(const AudioFrameData& a, const AudioFrameData& b, float t);
};

}  // namespace Torvane::Audio
