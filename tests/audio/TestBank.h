#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "audio/AudioBank.h"

namespace Torvane::Audio {

/// A cycle of decaying pulses, one a firing.
inline AudioBank::ClipSource TestCycle(const std::string& source, int firings, float rpm, float load, int rate = 48000) {
    const double interval = 120.0 * rate / (rpm * firings);
    const int margin = static_cast<int>(interval);
    AudioBank::ClipSource clip{.Name = source + " " + std::to_string(rpm), .Group = source + ".cycle"};
    clip.Samples.resize(static_cast<std::size_t>((firings + 1) * interval) + 2 * margin);
    for (int j = 0; j < firings + 2; j++) {
        clip.Markers.push_back(margin + static_cast<int>(std::lround(j * interval)));
        for (std::size_t i = clip.Markers.back(); i < clip.Samples.size(); i++)
            clip.Samples[i] += static_cast<float>(std::exp((clip.Markers.back() - static_cast<double>(i)) / (0.2 * interval)));
    }
    for (float& x : clip.Samples) x -= 0.2f;
    clip.P = {rpm, load, 0.25f, 0, 0, 0, static_cast<float>(firings), 0.25f};
    return clip;
}

inline AudioBank::ClipSource TestShot(const std::string& group, int samples, float level = 0.5f) {
    AudioBank::ClipSource clip{.Name = group, .Group = group, .Samples = std::vector<float>(samples, level)};
    clip.P[ClipParam::Rms] = std::fabs(level);
    return clip;
}

inline AudioBank MakeTestBank(const std::vector<AudioBank::ClipSource>& clips, int rate = 48000) {
    return AudioBank::Load(AudioBank::Write(rate, "test", clips), "test");
}

/// A library from idle to redline at three loads.
inline std::vector<AudioBank::ClipSource> TestCycles(const std::string& source, int firings) {
    std::vector<AudioBank::ClipSource> clips;
    for (const float load : {0.1f, 0.5f, 1.0f})
        for (float rpm = 500; rpm < 8000; rpm *= 1.15f) clips.push_back(TestCycle(source, firings, rpm, load));
    return clips;
}

}  // namespace Torvane::Audio
