#include "visuals/engine/EnginePose.h"

#include <algorithm>

#include "runtime/SimFrame.h"
#include "visuals/engine/model/EngineKinematics.h"

namespace Torvane::Visuals {

void EnginePose::Bind(const EngineVisualSpec& spec) {
    _cylToIndex.fill(-1);
    const std::size_t count = spec.Cylinders.size();
    if (count > Energy.size()) {
        Energy.assign(count, 0);
        CylinderFuelCut.assign(count, 0);
    }
    if (spec.IsRotary()) {
        // The simulation counts a rotor's chambers as cylinders of their own.
        for (int c = 1; c < Numbers; ++c) _cylToIndex[static_cast<std::size_t>(c)] = (c - 1) % static_cast<int>(count);
        return;
    }
    for (const VisualCylinder& cylinder : spec.Cylinders)
        if (cylinder.Cyl >= 0 && cylinder.Cyl < Numbers) _cylToIndex[static_cast<std::size_t>(cylinder.Cyl)] = cylinder.Index;
}

int EnginePose::IndexOf(double cylinder) const {
    return cylinder > -1 && cylinder < Numbers ? _cylToIndex[static_cast<std::size_t>(cylinder)] : -1;
}

void EnginePose::Read(const Runtime::SimFrame& frame, const EngineVisualSpec& spec, double elapsedMs) {
    using Physics::EngineStateKind;
    const EngineStateKind state = frame.EngineState;
    HasFrame = true;
    Running = state == EngineStateKind::Catching || state == EngineStateKind::On || state == EngineStateKind::Stopping;
    Turning = Running || state == EngineStateKind::Cranking;
    Rpm = frame.Rpm;
    SlowMotion = frame.SlowMotion;
    SlowMotionScale = !SlowMotion ? 1 : frame.SlowMotionScale > 0 ? frame.SlowMotionScale : 0.1;
    const auto project = [&](double degrees, double period) {
        return EngineKinematics::ProjectCrankPhase(degrees, frame.Rpm, Turning, frame.Paused, frame.SlowMotion, elapsedMs,
                                                   period);
    };
    CrankDegrees = project(frame.DisplayCrankDegrees, 720);
    RotaryDegrees =
        project(frame.RotaryVisualDegrees == 0 && spec.IsRotary() ? frame.DisplayCrankDegrees : frame.RotaryVisualDegrees, 1080);

    const Physics::EngineFlowState& flow = frame.EngineFlow;
    FuelCut = flow.FuelCut || flow.LimiterFuelCut;
    std::fill(Energy.begin(), Energy.end(), 0.0f);
    std::fill(CylinderFuelCut.begin(), CylinderFuelCut.end(), std::uint8_t{0});
    for (const Runtime::CylinderFrame& cylinder : frame.Cylinders) {
        const int index = IndexOf(cylinder.Cyl);
        if (index < 0) continue;
        float& energy = Energy[static_cast<std::size_t>(index)];
        energy = std::max(energy, static_cast<float>(cylinder.Energy));
        CylinderFuelCut[static_cast<std::size_t>(index)] = cylinder.FuelCut;
    }
    const double last = frame.LastFiringIndex;
    FiringCylinder = last > -1 && last < static_cast<double>(frame.Cylinders.size())
                         ? IndexOf(frame.Cylinders[static_cast<std::size_t>(last)].Cyl)
                         : -1;
    FiringFlash = static_cast<float>(frame.FiringFlash);

    const Physics::AfterfireStateData& fire = frame.AfterfireState;
    ExhaustTemperatureC = static_cast<float>(fire.ManifoldC > 0 ? fire.ManifoldC : frame.Systems.ExhaustTempC);
    AfterfireFlash = static_cast<float>(std::max(fire.PipeFlash, fire.Flame * 0.6));
    TurboSpool = static_cast<float>(flow.IsFull ? flow.PrimaryTurboSpool : flow.TurboSpool);
    SecondarySpool = static_cast<float>(frame.SecondTurboSpool());
    SuperchargerDrive = static_cast<float>(flow.SuperchargerDrive);
    ThrottleAngleDeg = static_cast<float>(flow.ThrottleAngleDeg);
    VisualTime = frame.VisualTime;
    DamageFailed = frame.Damage.IsBroken();
    DamagedCylinder = frame.Damage.Present && frame.Damage.SelectedCylinder ? IndexOf(*frame.Damage.SelectedCylinder) : -1;
}

void EnginePose::Idle(double crankDegrees) {
    CrankDegrees = RotaryDegrees = crankDegrees;
    HasFrame = Turning = Running = false;
    Rpm = 0;
    FiringCylinder = -1;
    FiringFlash = 0;
    ExhaustTemperatureC = 20;
    TurboSpool = SecondarySpool = SuperchargerDrive = ThrottleAngleDeg = 0;
    std::fill(Energy.begin(), Energy.end(), 0.0f);
    std::fill(CylinderFuelCut.begin(), CylinderFuelCut.end(), std::uint8_t{0});
}

}  // namespace Torvane::Visuals
