#pragma once

#include <cmath>
#include <string>

#include "physics/values/Js.h"
#include "physics/values/JsMath.h"

/// How the pages write figures.
namespace Torvane::UI::FigureText {

/// "7,200 RPM", or a dash where there is no figure.
inline std::string Rpm(double rpm) { return std::isfinite(rpm) ? Physics::JsMath::ToLocaleStringInteger(rpm) + " RPM" : "—"; }
inline std::string Fixed(double value, int decimals) { return Physics::Js::ToFixed(value, decimals); }

}  // namespace Torvane::UI::FigureText
