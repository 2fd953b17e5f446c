#include "visuals/engine/EnginePose.h"

#include <algorithm>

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
