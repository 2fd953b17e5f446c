#pragma once

#include <span>

namespace Torvane::UI {

/// True for a whole number of vibrations a turn, but for rounding.
bool IsWholeOrder(double order);

/// Sound by engine orders: order 1 is one vibration a turn of the crank. The bars stand a fixed step apart.
struct OrderSpectrum {
    static constexpr int MaxBars = 64;
    /// What a bar without energy shows, in dB.
    static constexpr double Silence = -120;

    double Step = 0.5;
    int Bars = 16;

    /// So many bars that the firing order and its first harmonics are shown, and so wide that one of them hits it.
    static OrderSpectrum Plan(double firingOrder);
    /// The bar of an order.
    int BarOf(double order) const;
    /// The energy of each bar in dB, from magnitudes between 0 Hz and half the sample rate.
    void Compute(std::span<const float> magnitudes, double sampleRate, double rpm, std::span<float> db) const;
};

}  // namespace Torvane::UI
