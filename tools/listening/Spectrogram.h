#pragma once

#include <string>

#include "listening/Recording.h"

namespace Torvane::Listening {

/// Writes a PNG: time to the right, frequency upwards on a scale like the ear's, with the engine's orders as dashes
/// (its firings and their multiples cyan, the halves green).
void DrawSpectrogram(const std::string& file, const Sound& sound, const std::vector<SpeedPoint>& speeds, double firingsPerTurn);

}  // namespace Torvane::Listening
