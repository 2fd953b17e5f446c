#include "audio/AudioFrameData.h"

#include <algorithm>

#include "audio/AudioMath.h"

namespace Torvane::Audio {

void AudioFrameData::CopyFrom(const Runtime::SimFrame& frame) {
    const Physics::EngineFlowState& flow = frame.EngineFlow;
    const auto narrow = [](double v) { return static_cast<float>(v); };
    SimTimeMs = frame.FixedPhysics.SimTime;
    Session = frame.EngineSession;
    State = frame.EngineState;
    Rpm = narrow(frame.Rpm);
    IdleRpm = narrow(frame.Controls.IdleRpm);
    Redline = narrow(frame.Controls.Redline);
    IdleSetpoint = narrow(flow.IdleSetpoint);
    ThrottleArea = narrow(flow.ThrottleArea);
    ThrottleCommand = narrow(flow.ThrottleCommand);
    ThrottleClosingRate = narrow(flow.ThrottleClosingRate);
    MapKpa = narrow(flow.MapKpa);
    BoostKpa = narrow(frame.PhysicsState.BoostKpa);
    AirKgS = narrow(flow.AirKgS);
    FlowDrive = narrow(flow.FlowDrive);
    PulseDrive = narrow(flow.PulseDrive);
    Lambda = narrow(flow.Lambda);
    FuelCut = flow.FuelCut;
    LimiterFuelCut = flow.LimiterFuelCut;
    RevLimiter = narrow(frame.RevLimiter);
    TurboSpool = narrow(flow.TurboSpool);
    PrimaryTurboSpool = narrow(flow.IsFull ? flow.PrimaryTurboSpool : flow.TurboSpool);
    SecondaryTurboSpool = flow.IsFull ? narrow(flow.SecondaryTurboSpool) : 0;
    SuperchargerDrive = narrow(flow.SuperchargerDrive);
    BovEnergy = narrow(flow.BovEnergy);
    AfterfireReadiness = flow.HasAfterfire ? narrow(flow.AfterfireReadiness) : 0;
    AfterfireFuelMgS = flow.HasAfterfire ? narrow(flow.AfterfireFuelMgS) : 0;
    AfterfireEnergy = flow.HasAfterfire ? narrow(flow.AfterfireEnergy) : 0;
    ExhaustEgtC = flow.HasAfterfire ? narrow(flow.ExhaustEgtC) : 20;
    ExhaustO2 = flow.HasAfterfire ? narrow(flow.ExhaustO2) : 0.21f;
    Flame = narrow(frame.AfterfireState.Flame);
    PipeFlash = narrow(frame.AfterfireState.PipeFlash);
    Gear = narrow(frame.Controls.Gear);
    Clutch = narrow(frame.Drivetrain.Clutch);
    SpeedKph = narrow(frame.Drivetrain.SpeedKph);
    ShiftTorqueCut = narrow(frame.ShiftTorqueCut);
    ShiftJolt = narrow(frame.ShiftJolt);
    EngineBrakeLoad = narrow(flow.EngineBrakeLoad);
    Load = narrow(frame.Systems.Load);
    TorqueNm = narrow(frame.Systems.TorqueNm);
    Knock = narrow(flow.Knock);
    DamageFactor = narrow(flow.DamageFactor);
    Pops = narrow(frame.Controls.Pops);
    PopsDensity = narrow(frame.Controls.PopsDensity);
    CylinderCount = static_cast<int>(std::min<std::size_t>(MaxCylinders, frame.Cylinders.size()));
    for (int i = 0; i < CylinderCount; i++) {
        CylEnergy[i] = narrow(frame.Cylinders[i].Energy);
        CylBurn[i] = narrow(frame.Cylinders[i].Burn);
        CylFuelCut[i] = frame.Cylinders[i].FuelCut;
    }
}

void AudioFrameData::Lerp(const AudioFrameData& a, const AudioFrameData& b, float t) {
    *this = t < 0.5f ? a : b;
    SimTimeMs = a.SimTimeMs + (b.SimTimeMs - a.SimTimeMs) * t;
    for (float AudioFrameData::*value :
         {&AudioFrameData::Rpm, &AudioFrameData::ThrottleArea, &AudioFrameData::ThrottleClosingRate, &AudioFrameData::MapKpa,
          &AudioFrameData::BoostKpa, &AudioFrameData::AirKgS, &AudioFrameData::FlowDrive, &AudioFrameData::PulseDrive,
          &AudioFrameData::TurboSpool, &AudioFrameData::PrimaryTurboSpool, &AudioFrameData::SecondaryTurboSpool,
          &AudioFrameData::SuperchargerDrive, &AudioFrameData::AfterfireReadiness, &AudioFrameData::ExhaustEgtC,
          &AudioFrameData::Clutch, &AudioFrameData::SpeedKph, &AudioFrameData::ShiftTorqueCut})
        this->*value = AudioMath::Lerp(a.*value, b.*value, t);
}

}  // namespace Torvane::Audio
