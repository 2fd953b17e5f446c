#pragma once

#include <memory>

#include "platform/render/Mesh.h"

namespace Torvane::Visuals {

/// Hot brakes: rings of light on the discs, and the light that they throw on the road beside each wheel.
class BrakeGlow {
public:
    static constexpr int Levels = 40;

    BrakeGlow();

    /// Colours the meshes anew where the heat, 0 to 1, comes to another level.
    void SetHeat(float heat);
    int Level() const { return _level; }

    /// The glowing rings, in wheel units as the brake itself, and their light on the ground, a disc of radius 1.
    const std::unique_ptr<Platform::Mesh> Rings, Spill;

private:
    int _level = 0;
};

}  // namespace Torvane::Visuals
