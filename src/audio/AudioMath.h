#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <type_traits>

// Small numeric functions that every voice and layer shares.
namespace Torvane::Audio::AudioMath {

/// NaN stays NaN.
template <class T>
constexpr T Clamp(T v, std::type_identity_t<T> lo, std::type_identity_t<T> hi) {
    return v < lo ? lo : v > hi ? hi : v;
}
constexpr float Clamp01(float v) { return Clamp(v, 0, 1); }
constexpr float Lerp(float a, float b, float t) { return a + (b - a) * t; }

inline float DbToGain(float db) { return std::pow(10.0f, db * 0.05f); }
inline float GainToDb(float gain) { return 20 * std::log10(std::max(1e-9f, gain)); }

/// The S curve from 0 to 1.
constexpr float Smooth(float t) { return t * t * (3 - 2 * t); }
constexpr float Smoothstep(float e0, float e1, float x) { return Smooth(Clamp01((x - e0) / (e1 - e0))); }

/// Close to tanh, and reaches 1 at 3.
constexpr float SoftClip(float x) {
    if (x > 3) return 1;
    if (x < -3) return -1;
    return x * (x * x + 27) / (9 * x * x + 27);
}

/// The step of a one-pole smoother with the time constant tau (s) that runs rate times a second.
inline float SmoothCoef(float tau, float rate) { return tau <= 0 ? 1 : 1 - std::exp(-1 / (tau * rate)); }

/// The curve through q and r, a fraction f after q; p and s are their outer neighbours.
constexpr float Hermite(float p, float q, float r, float s, float f) {
    return q + f * ((r - p) * 0.5f + f * (p - 2.5f * q + 2 * r - 0.5f * s + f * (1.5f * (q - r) + (s - p) * 0.5f)));
}
/// The value between x[i] and x[i + 1]; reads x[i - 1] to x[i + 2].
constexpr float Hermite(const std::int16_t* x, std::ptrdiff_t i, float f) {
    return Hermite(x[i - 1], x[i], x[i + 1], x[i + 2], f);
}

/// A sample of a clip, 0 outside.
constexpr float At(const std::int16_t* clip, std::ptrdiff_t length, std::ptrdiff_t i) {
    return i >= 0 && i < length ? clip[i] : 0;
}

/// The value at any position of a clip, with silence around it.
inline float HermiteSafe(const std::int16_t* clip, std::ptrdiff_t length, double pos) {
    const auto k = static_cast<std::ptrdiff_t>(std::floor(pos));
    return Hermite(At(clip, length, k - 1), At(clip, length, k), At(clip, length, k + 1), At(clip, length, k + 2),
                   static_cast<float>(pos - static_cast<double>(k)));
}

/// The same value as HermiteSafe gives, but fast within the clip.
inline float ReadClip(const std::int16_t* clip, std::ptrdiff_t length, double pos) {
    if (!(pos >= -2 && pos <= static_cast<double>(length + 1))) return 0;
    const auto k = static_cast<std::ptrdiff_t>(pos);
    if (k >= 1 && k + 2 < length) return Hermite(clip, k, static_cast<float>(pos - static_cast<double>(k)));
    return HermiteSafe(clip, length, pos);
}

/// What a filter keeps of its state after a block: a broken or a vanishing value would stay for ever.
inline void Sanitize(float& state) {
    const float size = std::fabs(state);
    if (!(size < 1e6f) || size < 1e-20f) state = 0;
}

}  // namespace Torvane::Audio::AudioMath
