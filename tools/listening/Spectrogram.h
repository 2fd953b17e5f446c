#pragma once

#include <string>

#include "listening/Recording.h"

namespace Torvane::Listening {

/// Writes a PNG: time to the right, frequency upwards on a scale like the ear's, with the engine's orders as thin lines
/// (its firings, red, and half of them).
void DrawSpectrogram(const std::string& file, const Sound& sound, const std::vector<SpeedPoint>& speeds, double firingsPerTurn);

}  // namespace Torvane::Listening
