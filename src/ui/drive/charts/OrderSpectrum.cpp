#include "ui/drive/charts/OrderSpectrum.h"

#include <algorithm>
#include <cmath>

#include "base/Rounding.h"

namespace Torvane::UI {

namespace {

constexpr double MostBars = 48;

}  // namespace

bool IsWholeOrder(double order) { return std::fabs(order - RoundHalfEven(order)) <= 1e-6; }

OrderSpectrum OrderSpectrum::Plan(double firingOrder) {
    OrderSpectrum plan;
    const double span = std::clamp(2.5 * firingOrder, 8.0, 96.0);
    if (span / plan.Step > MostBars) {
        plan.Step = 1;
        while (plan.Step < 8 && span / plan.Step > MostBars) plan.Step *= 2;
        while (plan.Step > 0.5 && !IsWholeOrder(firingOrder / plan.Step)) plan.Step /= 2;
    }
    plan.Bars = std::min(MaxBars, static_cast<int>(std::ceil(span / plan.Step)));
    return plan;
}

int OrderSpectrum::BarOf(double order) const { return static_cast<int>(RoundHalfEven(order / Step)) - 1; }

void OrderSpectrum::Compute(std::span<const float> magnitudes, double sampleRate, double rpm, std::span<float> db) const {
    const double binsPerOrder = std::max(1.0, rpm) / 60 / (sampleRate / 2 / static_cast<double>(magnitudes.size()));
    const int last = static_cast<int>(magnitudes.size()) - 1;
    for (int bar = 0; bar < Bars; bar++) {
        const double order = (bar + 1) * Step;
        const int from = std::max(1, static_cast<int>(std::floor(binsPerOrder * (order - Step / 2))));
        const int to = static_cast<int>(std::min<double>(last, std::ceil(binsPerOrder * (order + Step / 2))));
        double energy = 0;
        for (int bin = from; bin <= to; bin++) {
            const double magnitude = magnitudes[static_cast<std::size_t>(bin)];
            energy += magnitude * magnitude;
        }
        db[static_cast<std::size_t>(bar)] = static_cast<float>(energy > 1e-20 ? 10 * std::log10(energy) : Silence);
    }
}

}  // namespace Torvane::UI
