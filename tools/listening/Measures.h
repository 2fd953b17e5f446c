#pragma once

#include <array>
#include <span>
#include <utility>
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

/// How an engine's sound is made up, between 40 Hz and 6 kHz.
struct Orders {
    double OnLines;                  ///< share of the energy on the engine's half orders; the rest is hiss
    double OffFiring;                ///< share of that, up to 2 kHz, between the multiples of the firing order: burble
    std::array<double, 5> FiringDb;  ///< the firing order and its multiples against the whole
};
/// Orders by their level against the whole (dB), the strongest first.
std::vector<std::pair<double, double>> StrongestOrders(const Spectrum& spectrum, double rpm, std::size_t count);
Orders MeasureOrders(const Spectrum& spectrum, double rpm, double firingsPerTurn);

}  // namespace Torvane::Listening
