#pragma once

#include <array>

#include "runtime/SimFrame.h"

namespace Torvane::Audio {

/// What the sound needs of a published frame. Holds its cylinders in place, so that copying allocates nothing.
struct AudioFrameData {
    static constexpr int MaxCylinders = 64;

    double SimTimeMs = 0;
    Physics::EngineStateKind State = Physics::EngineStateKind::Off;
    float Rpm = 0;
    float ThrottleArea = 0, ThrottleCommand = 0;  ///< 0..1
    float ThrottleClosingRate = 0;                ///< openings a second
    float MapKpa = 0, BoostKpa = 0;
    float AirKgS = 0;
    bool FuelCut = false, LimiterFuelCut = false;
    float SecondaryTurboSpool = 0;  ///< 0..1
    float AfterfireReadiness = 0;   ///< 0..1
    float ExhaustEgtC = 0;
    float Gear = 0, Clutch = 0, SpeedKph = 0;
    float ShiftTorqueCut = 0;         ///< 0..1
    float Pops = 0, PopsDensity = 0;  ///< the user's setting, %
    int CylinderCount = 0;
    std::array<float, MaxCylinders> CylEnergy{};

    void CopyFrom(const Runtime::SimFrame& frame);
    /// Between two frames, t from 0 to 1. What cannot be between changes halfway.
    void Lerp(const AudioFrameData& a, const AudioFrameData& b, float t);
};

}  // namespace Torvane::Audio
