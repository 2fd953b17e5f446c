#include "listening/Measures.h"

#include <kiss_fftr.h>

#include <algorithm>
#include <cmath>

#include "audio/LoudnessControl.h"
#include "base/Angles.h"

namespace Torvane::Listening {

double CrestDb(std::span<const float> samples) {
    double peak = 0, energy = 0;
    for (const float x : samples) {
        peak = std::max<double>(peak, std::fabs(x));
        energy += x * x;
    }
    return 20 * std::log10(peak / std::sqrt(energy / static_cast<double>(samples.size())));
}

double Lufs(std::span<const float> left, std::span<const float> right, int rate) {
    double sum = 0;
    for (const std::span<const float> channel : {left, right}) {
        Audio::Biquad shelf, highpass;
        Audio::SetKWeighting(static_cast<float>(rate), shelf, highpass);
        double energy = 0;
        for (const float x : channel) {
            const double y = highpass.Process(shelf.Process(x));
            energy += y * y;
        }
        sum += energy / static_cast<double>(channel.size());
    }
    return 10 * std::log10(sum) - 0.691;
}

Spectrum::Spectrum(std::span<const float> samples, int rate) {
    const int n = static_cast<int>(samples.size() / 2 * 2);
    _binHz = static_cast<double>(rate) / n;
    _width = 3 * _binHz;
    std::vector<float> windowed(n);
    for (int i = 0; i < n; i++) windowed[i] = samples[i] * static_cast<float>(0.5 - 0.5 * std::cos(Tau * i / n));
    std::vector<kiss_fft_cpx> bins(n / 2 + 1);
    kiss_fftr_cfg plan = kiss_fftr_alloc(n, 0, nullptr, nullptr);
    kiss_fftr(plan, windowed.data(), bins.data());
    kiss_fftr_free(plan);
    for (const kiss_fft_cpx& bin : bins)
        _power.push_back(static_cast<double>(bin.r) * bin.r + static_cast<double>(bin.i) * bin.i);
}

double Spectrum::Energy(double fromHz, double toHz) const {
    double sum = 0;
    for (auto i = static_cast<std::size_t>(std::max(0.0, fromHz / _binHz)); i < _power.size() && i * _binHz <= toHz; i++)
        sum += _power[i];
    return sum;
}

double Spectrum::Strongest(double fromHz, double toHz) const {
    std::size_t best = static_cast<std::size_t>(fromHz / _binHz);
    for (std::size_t i = best; i < _power.size() && i * _binHz <= toHz; i++)
        if (_power[i] > _power[best]) best = i;
    return best * _binHz;
}

Orders MeasureOrders(const Spectrum& spectrum, double rpm, double firingsPerTurn) {
    const double half = rpm / 120, firing = rpm / 60 * firingsPerTurn;
    const double whole = spectrum.Energy(40, 6000);
    double lines = 0, low = 0, onFiring = 0;
    const int perFiring = static_cast<int>(std::lround(2 * firingsPerTurn));
    for (int order = 1; order * half < 6000; order++) {
        const double hz = order * half;
        if (hz < 40) continue;
        const double energy = spectrum.Line(hz);
        lines += energy;
        if (hz < 60 || hz > 2000) continue;
        low += energy;
        if (order % perFiring == 0) onFiring += energy;
    }
    Orders orders{.OnLines = lines / whole, .OffFiring = 1 - onFiring / low};
    for (std::size_t i = 0; i < orders.FiringDb.size(); i++)
        orders.FiringDb[i] = 10 * std::log10(spectrum.Line(firing * static_cast<double>(i + 1)) / whole);
    return orders;
}

std::vector<std::pair<double, double>> StrongestOrders(const Spectrum& spectrum, double rpm, std::size_t count) {
    const double half = rpm / 120, whole = spectrum.Energy(40, 6000);
    std::vector<std::pair<double, double>> orders;
    for (int order = 1; order * half < 6000; order++)
        orders.emplace_back(order / 2.0, 10 * std::log10(spectrum.Line(order * half) / whole));
    std::sort(orders.begin(), orders.end(), [](const auto& a, const auto& b) { return a.second > b.second; });
    orders.resize(std::min(count, orders.size()));
    return orders;
}

}  // namespace Torvane::Listening
