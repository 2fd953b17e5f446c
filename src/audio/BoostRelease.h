#pragma once

#include "audio/Filters.h"
#include "audio/Rng.h"

namespace Torvane::Audio {

/// The boost that a closing throttle leaves over: let out through a blow-off valve, or back through the compressor,
/// which flutters.
class BoostRelease {
public:
    /// release is how long the valve stays open, in s.
    BoostRelease(float fs, int turboCount, float release);

    /// One that is heard already is only prolonged.
    void Blowoff(float energy, bool fromShift);
    void Flutter(float strength);

    struct Stereo {
        float L = 0, R = 0;
    };
    Stereo Next();
    void Sanitize();

    int BlowoffsPlayed = 0, FluttersPlayed = 0;

private:
    struct Valve {
        Svf Band, Hiss;
    };

    float ValveSample(float t, Valve& valve);
    float FlutterSample();

    float _fs;
    bool _twin;
    float _release;
    Rng _rng{2050759141};

    Valve _left, _right;
    float _t = 0, _duration = 0, _amp = 0;  // s
    float _rightDelay = 0;                  // s
    bool _fromShift = false;

    Svf _flutterBand, _flutterLow;
    float _flutterT = 0, _flutterDuration = 0, _flutterAmp = 0;  // s
    float _flutterHz = 0, _flutterPhase = 0;
    int _flutterSample = 0;
};

}  // namespace Torvane::Audio
