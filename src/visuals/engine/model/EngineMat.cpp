#include "visuals/engine/model/EngineMat.h"

namespace Torvane::Visuals::EngineMat {

std::array<Entry, PaletteSize> DefaultPalette() {
    const Entry machined{{0.78f, 0.79f, 0.8f}, 1, 0.3f, 2, 0, 0};
    return {{
        {{0.2f, 0.205f, 0.215f}, 0.55f, 0.68f, 1, 0, 0},   // Block
        {{0.6f, 0.615f, 0.63f}, 1, 0.48f, 1, 0, 0},        // HeadAlloy
        machined,                                          // Machined
        {{0.56f, 0.57f, 0.59f}, 1, 0.38f, 5, 0, 0},        // Forged
        {{0.8f, 0.81f, 0.83f}, 1, 0.15f, 2, 0, 0},         // Polished
        {{0.035f, 0.038f, 0.043f}, 0, 0.55f, 3, 0, 0.2f},  // CoverPaint
        {{0.8f, 0.81f, 0.83f}, 1, 0.26f, 5, 0, 0},         // BrushedTrim
        {{0.58f, 0.56f, 0.54f}, 1, 0.3f, 0, 1, 0},         // Exhaust
        {{0.2f, 0.19f, 0.185f}, 0.85f, 0.66f, 1, 2, 0},    // TurbineIron
        {{0.022f, 0.023f, 0.026f}, 0, 0.55f, 0, 0, 0},     // Black
        {{0.78f, 0.5f, 0.32f}, 1, 0.28f, 2, 0, 0},         // Bronze
        {{0.78f, 0.78f, 0.76f}, 0, 0.22f, 0, 0, 0.5f},     // Ceramic
        {{0.07f, 0.07f, 0.075f}, 1, 0.36f, 0, 0, 0},       // BlackOxide
        {{0.42f, 0.43f, 0.45f}, 1, 0.36f, 4, 0, 0},        // Liner
        {{0.04f, 0.042f, 0.046f}, 0, 0.7f, 0, 0, 0.15f},   // IntakeComposite
        {{0.78f, 0.785f, 0.79f}, 1, 0.38f, 1, 0, 0},       // CompressorAlloy
        {{0.16f, 0.16f, 0.17f}, 1, 0.3f, 0, 0, 0},         // RingSteel
        {{0.95f, 0.32f, 0.035f}, 1, 0.3f, 0, 0, 0},        // AccentAnodized
        {{0.28f, 0.28f, 0.27f}, 0.9f, 0.42f, 0, 0, 0},     // Gasket
        {{0.018f, 0.018f, 0.02f}, 0, 0.72f, 0, 0, 0},      // Belt
        {{0.3f, 0.285f, 0.26f}, 1, 0.6f, 1, 0, 0},         // PistonCrown
        {{0.5f, 0.47f, 0.44f}, 1, 0.32f, 0, 2, 0},         // TurbineWheel
        machined,
        machined,
    }};
}

glm::vec3 CoverColor(const EngineVisualSpec& spec) {
    const Text& character = spec.Character;
    if (character == "custom" || character == "w16") return {0.018f, 0.026f, 0.045f};
    if (character == "tractor1") return {0.07f, 0.16f, 0.09f};
    if (character == "boxer4") return {0.1f, 0.1f, 0.105f};
    if (character == "rotary") return {0.015f, 0.02f, 0.05f};
    if (character == "hellcat") return {0.3f, 0.075f, 0.01f};
    if (character == "v12" || character == "flatplane") return {0.36f, 0.018f, 0.012f};
    return {0.035f, 0.038f, 0.043f};
}

}  // namespace Torvane::Visuals::EngineMat
