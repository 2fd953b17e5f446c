#pragma once

#include "ui/session/EngineInfo.h"

namespace Torvane::UI {

/// Scales with round numbers for the engine and the vehicle at hand.
namespace GaugeScales {

struct Scale {
    double Top;
    int Majors;
};

/// A scale from 0 to at least this value.
Scale NiceMax(double value, int maxMajors);
/// The tachometer's scale, in thousands, up to one division beyond the redline.
Scale TachScale(double redline);
/// The divisions that cover a span; the step grows until there are few enough of them.
int ScaleSteps(double span, double& step, int maxMajors);
double NextStep(double step);
/// The fastest that gearing, limiter and air let the vehicle go, in km/h; NaN when none of them is known. The engine's peak
/// may be NaN.
double TopSpeedBound(const EngineInfo& engine, double peakKw);

}  // namespace GaugeScales

}  // namespace Torvane::UI
