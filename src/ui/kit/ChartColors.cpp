#include "ui/kit/ChartColors.h"

#include <algorithm>
#include <cmath>

#include "ui/kit/UiColors.h"

namespace Torvane::UI {

using Platform::Color;

namespace {

/// From 0 to a limit; 0 for what is no number.
float Limited(float value, float most) { return value > 0 ? std::min(value, most) : 0; }

}  // namespace

const Text ChartColors::StrokeNames[4] = {"做功", "排气", "进气", "压缩"};

Color ChartColors::Stroke(int stage) {
    switch (stage) {
        case Strokes::Power: return Power;
        case Strokes::Exhaust: return Exhaust;
        case Strokes::Intake: return Intake;
        default: return Compress;
    }
}

int ChartColors::StageOf(double phase) {
    const double stroke = phase / 180;
    return stroke > 0 && std::isfinite(stroke) ? static_cast<int>(std::min<double>(stroke, Strokes::Compress)) : 0;
}

Color ChartColors::Heat(float t) {
    constexpr Color Keys[] = {Intake, Exhaust, Compress, Power, HotWhite};
    const float at = Limited(t, 1) * 4;
    const int key = std::min(3, static_cast<int>(at));
    const float share = at - static_cast<float>(key);
    const Color &a = Keys[key], &b = Keys[key + 1];
    const auto mix = [share](float from, float to) { return from * (1 - share) + to * share; };
    return {mix(a.R, b.R), mix(a.G, b.G), mix(a.B, b.B), 1};
}

float ChartColors::EgtT(float celsius) { return Limited((celsius - 150) / 800, 1); }

float ChartColors::CylinderT(float kelvin) { return Limited((kelvin - 300) / 640, 1); }

Color ChartColors::EngineTemp(float celsius) { return celsius < 58 ? Intake : celsius < 101 ? Compress : Power; }

Color ChartColors::Wear(float wear, bool failed) {
    if (failed || wear > 0.72f) return UiColors::Danger;
    return wear > 0.42f ? UiColors::Warn : UiColors::Ok;
}

}  // namespace Torvane::UI
