#pragma once

#include <span>
#include <vector>

namespace Torvane::Listening {

/// Peak over level, dB.
double CrestDb(std::span<const float> samples);
/// Loudness after ITU-R BS.1770, without gates: dB below full scale.
double Lufs(std::span<const float> left, std::span<const float> right, int rate);

/// The power of a steady sound over frequency.
class Spectrum {
public:
    Spectrum(std::span<const float> samples, int rate);

    /// The energy between two frequencies.
    double Energy(double fromHz, double toHz) const;
    /// The energy in the line at a frequency.
    double Line(double hz) const { return Energy(hz - _width, hz + _width); }
    /// The strongest frequency between two.
    double Strongest(double fromHz, double toHz) const;

private:
    double _binHz, _width;
    std::vector<double> _power;
};

}  // namespace Torvane::Listening
