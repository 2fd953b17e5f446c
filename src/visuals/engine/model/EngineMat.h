#pragma once

#include <array>
#include <glm/vec3.hpp>

#include "visuals/engine/model/EngineVisualSpec.h"

namespace Torvane::Visuals {

/// The materials of the engine model, as its vertices number them.
namespace EngineMat {

enum Index : int {
    Block,
    HeadAlloy,
    Machined,
    Forged,
    Polished,
    CoverPaint,
    BrushedTrim,
    Exhaust,
    TurbineIron,
    Black,
    Bronze,
    Ceramic,
    BlackOxide,
    Liner,
    IntakeComposite,
    CompressorAlloy,
    RingSteel,
    AccentAnodized,
    Gasket,
    Belt,
    PistonCrown,
    TurbineWheel,
    Count,
};

struct Entry {
    glm::vec3 Albedo;
    float Metallic, Roughness;
    /// 0 none, 1 cast, 2 turned, 3 crinkle paint, 4 honed, 5 brushed.
    float Pattern;
    /// 0 never glows, 1 as the exhaust, 2 as the turbines.
    float Heat;
    float ClearCoat;
};

/// The number of colours that the shader holds.
inline constexpr int PaletteSize = 24;
std::array<Entry, PaletteSize> DefaultPalette();
/// The paint of the valve covers, by the engine's character.
glm::vec3 CoverColor(const EngineVisualSpec& spec);

}  // namespace EngineMat

}  // namespace Torvane::Visuals
