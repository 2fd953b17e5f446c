#include "audio/Filters.h"

#include "base/Angles.h"

namespace Torvane::Audio {

namespace {

// The terms that the cookbook formulas for audio equalisers share.
struct Design {
    double Cos, Alpha;

    Design(float fs, float f) : Design(Omega(fs, f)) {}
    static Design WithQ(float fs, float f, float q) {
        Design d(fs, f);
        d.Alpha /= q;
        return d;
    }
    static Design WithSlope(float fs, float f, double a, float slope) {
        Design d(fs, f);
        d.Alpha *= std::sqrt((a + 1 / a) * (1 / static_cast<double>(slope) - 1) + 2);
        return d;
    }

private:
    explicit Design(double omega) : Cos(std::cos(omega)), Alpha(std::sin(omega) / 2) {}
    static double Omega(float fs, float f) { return Tau * std::min<double>(f, 0.49 * fs) / fs; }
};

double Amplitude(float gainDb) { return std::pow(10.0, gainDb / 40.0); }

}  // namespace

void Biquad::Set(double b0, double b1, double b2, double a0, double a1, double a2) {
    B0 = static_cast<float>(b0 / a0);
    B1 = static_cast<float>(b1 / a0);
    B2 = static_cast<float>(b2 / a0);
    A1 = static_cast<float>(a1 / a0);
    A2 = static_cast<float>(a2 / a0);
}

void Biquad::SetLowpass(float fs, float f, float q) {
    const auto [c, alpha] = Design::WithQ(fs, f, q);
    Set((1 - c) / 2, 1 - c, (1 - c) / 2, 1 + alpha, -2 * c, 1 - alpha);
}

void Biquad::SetHighpass(float fs, float f, float q) {
    const auto [c, alpha] = Design::WithQ(fs, f, q);
    Set((1 + c) / 2, -(1 + c), (1 + c) / 2, 1 + alpha, -2 * c, 1 - alpha);
}

void Biquad::SetBandpass(float fs, float f, float q) {
    const auto [c, alpha] = Design::WithQ(fs, f, q);
    Set(alpha, 0, -alpha, 1 + alpha, -2 * c, 1 - alpha);
}

void Biquad::SetPeak(float fs, float f, float q, float gainDb) {
    const auto [c, alpha] = Design::WithQ(fs, f, q);
    const double a = Amplitude(gainDb);
    Set(1 + alpha * a, -2 * c, 1 - alpha * a, 1 + alpha / a, -2 * c, 1 - alpha / a);
}

void Biquad::SetLowShelf(float fs, float f, float gainDb, float slope) {
    const double a = Amplitude(gainDb);
    const auto [c, alpha] = Design::WithSlope(fs, f, a, slope);
    const double s = 2 * std::sqrt(a) * alpha;
    Set(a * (a + 1 - (a - 1) * c + s), 2 * a * (a - 1 - (a + 1) * c), a * (a + 1 - (a - 1) * c - s),  //
        a + 1 + (a - 1) * c + s, -2 * (a - 1 + (a + 1) * c), a + 1 + (a - 1) * c - s);
}

void Biquad::SetHighShelf(float fs, float f, float gainDb, float slope) {
    const double a = Amplitude(gainDb);
    const auto [c, alpha] = Design::WithSlope(fs, f, a, slope);
    const double s = 2 * std::sqrt(a) * alpha;
    Set(a * (a + 1 + (a - 1) * c + s), -2 * a * (a - 1 + (a + 1) * c), a * (a + 1 + (a - 1) * c - s),  //
        a + 1 - (a - 1) * c + s, 2 * (a - 1 - (a + 1) * c), a + 1 - (a - 1) * c - s);
}

void Svf::Set(float fs, float cutoff, float q) {
    const float g = std::tan(Pi * std::min(cutoff, 0.45f * fs) / fs);
    _k = 1 / std::max(0.05f, q);
    _a1 = 1 / (1 + g * (g + _k));
    _a2 = g * _a1;
    _a3 = g * _a2;
}

}  // namespace Torvane::Audio
