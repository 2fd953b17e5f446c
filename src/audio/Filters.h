#pragma once

#include "audio/AudioMath.h"
#include "base/Angles.h"

// Filters that their owners embed by value: set up once, fed a sample, the result read. Frequencies in Hz.
namespace Torvane::Audio {

class Biquad {
public:
    float B0 = 1, B1 = 0, B2 = 0, A1 = 0, A2 = 0;

    void SetLowpass(float fs, float f, float q);
    void SetHighpass(float fs, float f, float q);
    /// A bandpass with 0 dB at its centre.
    void SetBandpass(float fs, float f, float q);
    void SetPeak(float fs, float f, float q, float gainDb);
    void SetLowShelf(float fs, float f, float gainDb, float slope);
    void SetHighShelf(float fs, float f, float gainDb, float slope);
    void SetIdentity() { Set(1, 0, 0, 1, 0, 0); }
    void Set(double b0, double b1, double b2, double a0, double a1, double a2);

    float Process(float x) {
        const float y = B0 * x + _z1;
        _z1 = _z2 + B1 * x - A1 * y;
        _z2 = B2 * x - A2 * y;
        return y;
    }
    void Reset() { _z1 = _z2 = 0; }
    void Sanitize() {
        AudioMath::Sanitize(_z1);
        AudioMath::Sanitize(_z2);
    }

private:
    float _z1 = 0, _z2 = 0;
};

/// A state-variable filter, which may be retuned while it sounds.
class Svf {
public:
    struct Outputs {
        float Low, Band, High;
    };

    Svf() = default;
    Svf(float fs, float cutoff, float q) { Set(fs, cutoff, q); }
    void Set(float fs, float cutoff, float q);

    Outputs Process(float x) {
        const float e = x - _ic2;
        const float band = _a1 * _ic1 + _a2 * e;
        const float low = _ic2 + _a2 * _ic1 + _a3 * e;
        _ic1 = 2 * band - _ic1;
        _ic2 = 2 * low - _ic2;
        return {low, band, x - _k * band - low};
    }
    float Low(float x) { return Process(x).Low; }
    /// Q at its centre.
    float Band(float x) { return Process(x).Band; }
    float High(float x) { return Process(x).High; }
    void Reset() { _ic1 = _ic2 = 0; }
    void Sanitize() {
        AudioMath::Sanitize(_ic1);
        AudioMath::Sanitize(_ic2);
    }

private:
    float _ic1 = 0, _ic2 = 0;
    float _k = 1, _a1 = 1, _a2 = 0, _a3 = 0;
};

class OnePole {
public:
    float Coef = 1, Value = 0;

    void SetCutoff(float fs, float f) { Coef = 1 - std::exp(-TwoPi * std::min(f, 0.49f * fs) / fs); }
    /// tau in s.
    void SetTau(float fs, float tau) { Coef = AudioMath::SmoothCoef(tau, fs); }
    float Process(float x) { return Value += (x - Value) * Coef; }
};

class DcBlocker {
public:
    void Init(float fs, float cutoff) {
        _x1 = _y1 = 0;
        _r = 1 - TwoPi * cutoff / fs;
    }
    float Process(float x) {
        _y1 = x - _x1 + _r * _y1;
        _x1 = x;
        return _y1;
    }
    void Sanitize() { AudioMath::Sanitize(_y1); }

private:
    float _x1 = 0, _y1 = 0, _r = 1;
};

}  // namespace Torvane::Audio
