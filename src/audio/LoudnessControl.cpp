#include "audio/LoudnessControl.h"

#include <numbers>

namespace Torvane::Audio {

using namespace AudioMath;

namespace {

float Loudness(float meanSquare) { return 10 * std::log10(std::max(1e-12f, 2 * meanSquare)) - 0.691f; }

}  // namespace

LoudnessControl::LoudnessControl(float fs) : _fs(fs), _window(SmoothCoef(CompWindow, fs)) {
    SetKWeighting(fs, _shelf, _highpass);
    _phone.SetHighpass(fs, 250, 0.707f);
}

void LoudnessControl::Update(float phoneMix) {
    float loudness = Loudness(_meanSquare);
    float reduction = GainReduction(loudness - CompThresholdDb, CompRatio, CompKneeDb);
    if (phoneMix > 1e-4f) {
        const float onPhone = Loudness(_phoneMeanSquare);
        const float wanted = GainReduction(onPhone - PhoneThresholdDb, PhoneRatio, CompKneeDb) + PhoneMakeupDb - MakeupDb;
        loudness = Lerp(loudness, onPhone, phoneMix);
        reduction = Lerp(reduction, wanted, phoneMix);
    }
    Trim(loudness);
    _reductionDb += (reduction - _reductionDb) * SmoothCoef(reduction < _reductionDb ? CompAttack : CompRelease, _fs / Interval);
    _window = SmoothCoef(CompWindow, _fs);
    _step = (DbToGain(MakeupDb + _reductionDb + _trimDb) - _gain) / Interval;
}

void LoudnessControl::Trim(float loudness) {
    if (loudness < -60) _trims = false;
    if (!(loudness > -50)) return;
    const float target = Lerp(TargetIdleLufs, TargetWotLufs, Clamp01((LevelIntentDb + 9.5f) / 10.5f));
    const float output = loudness + _reductionDb + MakeupDb;
    if (!_trims && LevelIntentDb > -12) {
        _trimTarget = target;
        _trimOutput = output;
        _trims = true;
    }
    const float step = SmoothCoef(TrimTime, _fs / Interval);
    _trimTarget += step * (target - _trimTarget);
    _trimOutput += step * (output - _trimOutput);
    _trimDb = Clamp(TrimStrength * (_trimTarget - _trimOutput), -TrimRangeDb, TrimRangeDb);
}

void LoudnessControl::Sanitize() {
    for (Biquad* filter : {&_shelf, &_highpass, &_phone}) filter->Sanitize();
}

float GainReduction(float over, float ratio, float knee) {
    const float slope = 1 / ratio - 1;
    if (over <= -knee / 2) return 0;
    if (over < knee / 2) return (knee / 2 + over) * (knee / 2 + over) * slope / (2 * knee);
    return slope * over;
}

void SetKWeighting(float fs, Biquad& shelf, Biquad& highpass) {
    {
        const double k = std::tan(std::numbers::pi * 1681.974450955533 / fs), q = 0.7071752369554196;
        const double vh = std::pow(10.0, 0.19999219269866736), vb = std::pow(vh, 0.4996667741545416);
        shelf.Set(vh + vb * k / q + k * k, 2 * (k * k - vh), vh - vb * k / q + k * k,  //
                  1 + k / q + k * k, 2 * (k * k - 1), 1 - k / q + k * k);
    }
    const double k = std::tan(std::numbers::pi * 38.13547087602444 / fs), q = 0.5003270373238773;
    const double a0 = 1 + k / q + k * k;
    // The standard leaves the numerator as it is.
    highpass.Set(a0, -2 * a0, a0, a0, 2 * (k * k - 1), 1 - k / q + k * k);
}

}  // namespace Torvane::Audio
