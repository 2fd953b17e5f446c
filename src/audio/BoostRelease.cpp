#include "audio/BoostRelease.h"

namespace Torvane::Audio {

using namespace AudioMath;

namespace {

/// Filters that sweep are retuned once in so many samples.
constexpr int RetuneEvery = 16;

}  // namespace

BoostRelease::BoostRelease(float fs, int turboCount, float release)
    : _fs(fs), _twin(turboCount > 1), _release(std::max(0.12f, release)), _flutterLow(fs, 380, 1.2f) {
    _left.Hiss.Set(fs, 7000, 0.9f);
    _right.Hiss.Set(fs, 7400, 0.9f);
}

void BoostRelease::Blowoff(float energy, bool fromShift) {
    const float strength = Clamp01(energy + 0.35f);
    const float amp = (fromShift ? 0.8f : 1) * strength * (_twin ? 1.2f : 1);
    const float duration = (0.75f + 0.5f * strength) * (fromShift ? 0.75f : 1.15f) * _release;
    if (_t < _duration) {
        _amp = std::max(_amp, amp);
        _duration = std::max(_duration, std::min(_t + duration / 2, 0.6f));
        return;
    }
    BlowoffsPlayed++;
    _t = 0;
    _duration = duration;
    _amp = amp;
    _fromShift = fromShift;
    _rightDelay = _rng.Range(0.008f, 0.02f);
}

void BoostRelease::Flutter(float strength) {
    FluttersPlayed++;
    _flutterT = 0;
    _flutterDuration = 0.35f + 0.3f * strength;
    _flutterAmp = Clamp01(strength) * (_twin ? 1.15f : 1);
    _flutterHz = _rng.Range(14.0f, 20.0f);
    _flutterPhase = 0.1f;
    _flutterSample = 0;
}

// A hiss that falls and fades.
float BoostRelease::ValveSample(float t, Valve& valve) {
    if (t < 0 || t >= _duration) return 0;
    const float x = t / _duration;
    if (static_cast<int>(_fs * t) % RetuneEvery == 0) valve.Band.Set(_fs, 4800 - 3400 * std::sqrt(x), 1.1f);
    const float envelope = std::min(1.0f, t / 0.006f) * (x < 0.2f ? 1 : std::exp(-4.5f * (x - 0.2f)));
    const float wobble = _fromShift ? 1 : 0.85f + 0.15f * std::sin(163.36282f * t);
    const float noise = _rng.NextSigned();
    return _amp * wobble * envelope * (1.8f * valve.Band.Band(noise) + 0.5f * valve.Hiss.High(noise)) * 0.9f;
}

float BoostRelease::FlutterSample() {
    if (_flutterT >= _flutterDuration) return 0;
    const float x = _flutterT / _flutterDuration;
    _flutterPhase += (1 - 0.35f * x) * _flutterHz / _fs;
    if (_flutterPhase >= 1) _flutterPhase -= 1;
    const float sine = std::max(0.0f, std::sin(TwoPi * _flutterPhase));
    const float pulse = sine * sine * sine * sine;
    if (_flutterSample++ % RetuneEvery == 0) _flutterBand.Set(_fs, 1500 - 600 * x, 1.3f);
    const float noise = _rng.NextSigned();
    _flutterT += 1 / _fs;
    return _flutterAmp * (1 - x) * (1 - x) * pulse * (_flutterBand.Band(noise) + 0.8f * _flutterLow.Band(noise)) * 2.4f;
}

BoostRelease::Stereo BoostRelease::Next() {
    Stereo sum;
    if (_t < _duration + _rightDelay) {
        const float left = ValveSample(_t, _left);
        const float right = ValveSample(_twin ? _t - _rightDelay : _t, _right);
        _t += 1 / _fs;
        // Of two valves each side hears the other's, too.
        sum = _twin ? Stereo{0.8f * (left + 0.35f * right), 0.8f * (right + 0.35f * left)} : Stereo{left, right};
    }
    const float flutter = FlutterSample();
    return {sum.L + flutter, sum.R + flutter};
}

void BoostRelease::Sanitize() {
    for (Svf* filter : {&_left.Band, &_left.Hiss, &_right.Band, &_right.Hiss, &_flutterBand, &_flutterLow}) filter->Sanitize();
}

}  // namespace Torvane::Audio
