#pragma once

#include <array>
#include <vector>

#include "visuals/engine/model/EngineVisualSpec.h"

namespace Torvane::Runtime {
struct SimFrame;
}

namespace Torvane::Visuals {

/// How the engine stands at this moment of the picture.
struct EnginePose {
    /// 0 to 720, and of a rotary engine's shaft 0 to 1080.
    double CrankDegrees = 0, RotaryDegrees = 0;
    double Rpm = 0;
    bool Turning = false, Running = false;
    bool FuelCut = false, SlowMotion = false;
    /// Read from a frame that has a state.
    bool HasFrame = false;
    double SlowMotionScale = 1;
    // The state of each visual cylinder
    std::vector<float> Energy = std::vector<float>(64, 0.0f);
    std::vector<std::uint8_t> CylinderFuelCut = std::vector<std::uint8_t>(64, 0);
    /// The visual cylinder that fired last; -1 for none.
    int FiringCylinder = -1;
    float FiringFlash = 0;
    float ExhaustTemperatureC = 0;
    float AfterfireFlash = 0;
    float TurboSpool = 0, SecondarySpool = 0, SuperchargerDrive = 0;
    float ThrottleAngleDeg = 0;
    double VisualTime = 0;
    bool DamageFailed = false;
    /// -1 for none.
    int DamagedCylinder = -1;

    /// Learns which drawn cylinder stands for each one of the simulation.
    void Bind(const EngineVisualSpec& spec);
    /// Takes over a frame that has a state, moved on by the milliseconds since it was published.
    void Read(const Runtime::SimFrame& frame, const EngineVisualSpec& spec, double elapsedMs);
    /// A still engine.
    void Idle(double crankDegrees);

private:
    static constexpr int Numbers = 65;
    int IndexOf(double cylinder) const;
    std::array<int, Numbers> _cylToIndex{};
};

}  // namespace Torvane::Visuals
