#include "audio/AudioFrameData.h"

#include <algorithm>

#include "audio/AudioMath.h"

namespace Torvane::Audio {

void AudioFrameData::CopyFrom(const Runtime::SimFrame& frame) {
    const Physics::EngineFlowState& flow = frame.EngineFlow;
    const auto narrow = [](double v) { return static_cast<float>(v); };
    SimTimeMs = frame.FixedPhysics.SimTime;
    State = frame.EngineState;
    Rpm = narrow(frame.Rpm);
    ThrottleArea = narrow(flow.ThrottleArea);
    ThrottleCommand = narrow(flow.ThrottleCommand);
    ThrottleClosingRate = narrow(flow.ThrottleClosingRate);
    MapKpa = narrow(flow.MapKpa);
    BoostKpa = narrow(frame.PhysicsState.BoostKpa);
    AirKgS = narrow(flow.AirKgS);
    FuelCut = flow.FuelCut;
    LimiterFuelCut = flow.LimiterFuelCut;
    SecondaryTurboSpool = flow.IsFull ? narrow(flow.SecondaryTurboSpool) : 0;
    AfterfireReadiness = flow.HasAfterfire ? narrow(flow.AfterfireReadiness) : 0;
    ExhaustEgtC = flow.HasAfterfire ? narrow(flow.ExhaustEgtC) : 20;
    Gear = narrow(frame.Controls.Gear);
    Clutch = narrow(frame.Drivetrain.Clutch);
    SpeedKph = narrow(frame.Drivetrain.SpeedKph);
    ShiftTorqueCut = narrow(frame.ShiftTorqueCut);
    Pops = narrow(frame.Controls.Pops);
    PopsDensity = narrow(frame.Controls.PopsDensity);
    CylinderCount = static_cast<int>(std::min<std::size_t>(MaxCylinders, frame.Cylinders.size()));
    for (int i = 0; i < CylinderCount; i++) CylEnergy[i] = narrow(frame.Cylinders[i].Energy);
}

void AudioFrameData::Lerp(const AudioFrameData& a, const AudioFrameData& b, float t) {
    *this = t < 0.5f ? a : b;
    SimTimeMs = a.SimTimeMs + (b.SimTimeMs - a.SimTimeMs) * t;
    for (float AudioFrameData::*value :
         {&AudioFrameData::Rpm, &AudioFrameData::ThrottleArea, &AudioFrameData::ThrottleClosingRate, &AudioFrameData::MapKpa,
          &AudioFrameData::BoostKpa, &AudioFrameData::AirKgS, &AudioFrameData::SecondaryTurboSpool,
          &AudioFrameData::AfterfireReadiness, &AudioFrameData::ExhaustEgtC, &AudioFrameData::Clutch, &AudioFrameData::SpeedKph,
          &AudioFrameData::ShiftTorqueCut})
        this->*value = AudioMath::Lerp(a.*value, b.*value, t);
}

}  // namespace Torvane::Audio
