#include "audio/Accessories.h"

namespace Torvane::Audio {

using namespace AudioMath;

namespace {

/// Below it a sound is over.
constexpr float Silence = 0.0005f;

float Sine(float phase) { return std::sin(TwoPi * phase); }

void Turn(float& phase, float step) {
    phase += step;
    if (phase > 1) phase -= 1;
}

}  // namespace

Accessories::Accessories(float sampleRate, const EngineAudioProfile& profile, const AudioBank* shots)
    : _fs(sampleRate),
      _dt(1 / sampleRate),
      _profile(profile),
      _starterBand(_fs, 900, 1.2f),
      _starterNoise(_fs, 2200, 2.5f),
      _intakeBand1(_fs, profile.IntakeResonanceHz, 2.2f),
      _intakeBand2(_fs, 2.3f * profile.IntakeResonanceHz, 3),
      _intakeLow(_fs, 1200, 0.7f),
      _knockBand(_fs, 3200, 1.4f),
      _knockRing(_fs, 1650, 9),
      _tickBand(_fs, 5200, 3),
      _clunkBand(_fs, 1400, 2.5f) {
    _roar1.SetCutoff(_fs, 2500);
    _roar2.SetCutoff(_fs, 2500);
    if (!shots) return;

    const auto take = [shots](const std::string& group) -> Shot {
        const std::span<const std::int32_t> clips = shots->Group(group);
        if (clips.empty()) return {};
        const AudioClipInfo& clip = shots->Clips[clips[0]];
        return {.Clip = shots->Samples(clip), .Norm = clip.Scale / std::max(1e-4f, clip.P[ClipParam::Rms])};
    };
    _crank = take("starter.crank." + profile.StarterKind.Str());
    if (_crank.Clip.empty()) _crank = take("starter.crank");
    if (_crank.Clip.empty()) return;
    _engage = take("starter.engage");
    _shotRate = static_cast<float>(shots->SampleRate) / _fs * profile.StarterRate;
}

void Accessories::StarterEngage() {
    _starterTarget = 1;
    if (_engage.Clip.empty()) {
        _solenoid = {0, 0.35f};
    } else {
        _crank.Pos = 0;
        _engage.Pos = 0;
    }
}

void Accessories::StarterRelease() {
    if (_starterTarget > 0) _disengage = {0, 0.12f};
    _starterTarget = 0;
}

void Accessories::OnFiring(int sample) {
    if (Cranking)
        _crankEnv = 1;
    else if (Running)
        _firingAt = sample;
}

void Accessories::ShiftClunk(bool engage, float strength) {
    _clunk = {0, (engage ? 0.1f : 0.16f) * strength};
    _clunkPhase = 0;
    _clunkHz = 95 + 55 * _rng.Next();
    _clunkBand.Set(_fs, 1100 + 800 * _rng.Next(), 3);
}

void Accessories::Shudder(float strength) {
    _shudder = {0, 0.12f * strength};
    _shudderPhase = 0;
}

Accessories::Levels Accessories::BlockLevels() const {
    const float speed = _profile.RedlineRpm > 0 ? Clamp01(Rpm / _profile.RedlineRpm) : 0;
    Levels levels{};
    if (Running) levels.Intake = _profile.IntakeLevel * ((0.7f * speed + 0.3f) * 0.3f * ThrottleArea + 0.04f);
    if (Running) levels.Mechanical = _profile.MechLevel;
    if (Running && Gear > 0 && Clutch > 0.5f) levels.GearWhine = Clamp01(SpeedKph / 160) * 0.012f * (Load + 0.4f);
    levels.KnockScale = 1.1f - 0.5f * speed;
    levels.StarterCoef = SmoothCoef(_starterTarget > _starterGain ? 0.03f : 0.08f, _fs);
    levels.StarterStep = (0.35f * Rpm * _profile.StarterPitch + 42) * _dt;
    levels.GearWhineStep = (7.5f * SpeedKph + 180) * _dt;
    return levels;
}

float Accessories::SynthesizedStarter(float step) {
    const float slowed = step * (1 - 0.35f * _crankEnv);
    Turn(_starterPhase1, slowed);
    Turn(_starterPhase2, 3.02f * slowed);
    const float motor = _starterBand.Band(0.6f * (2 * _starterPhase1 - 1) + 0.25f * (2 * _starterPhase2 - 1));
    const float brushes = _starterNoise.Band(Noise());
    return _starterGain * ((1.6f * motor + 0.25f * brushes) * 0.22f + _crankEnv * Sine(0.09f * _starterPhase1) * 0.45f * 0.35f);
}

float Accessories::StarterClips() {
    float sum = 0;
    if (_starterGain > Silence) {
        const auto length = static_cast<double>(_crank.Clip.size());
        sum += ReadClip(_crank.Clip.data(), std::ssize(_crank.Clip), _crank.Pos) * _starterGain * 0.026f * _crank.Norm;
        _crank.Pos += _shotRate * (0.8f + 0.45f * Clamp01(Rpm / 220));
        // The loop's last two samples repeat its first, for the interpolation.
        if (_crank.Pos >= length - 2) _crank.Pos -= length - 2;
    }
    if (_engage.Pos >= 0) {
        sum += ReadClip(_engage.Clip.data(), std::ssize(_engage.Clip), _engage.Pos) * 0.03f * _engage.Norm;
        _engage.Pos += _shotRate;
        if (_engage.Pos >= static_cast<double>(_engage.Clip.size())) _engage.Pos = -1;
    }
    return sum;
}

float Accessories::Starter(const Levels& levels) {
    _starterGain += levels.StarterCoef * (_starterTarget - _starterGain);
    float sum = 0;
    if (!_crank.Clip.empty())
        sum = StarterClips();
    else if (_starterGain > Silence)
        sum = SynthesizedStarter(levels.StarterStep);
    _crankEnv *= 0.9985f;
    return sum;
}

float Accessories::StarterClicks() {
    float sum = 0;
    if (float& t = _solenoid.T; t < 0.08f) {
        const float chirp = Sine(t * (150 - 900 * t)) * std::exp(-t / 0.012f);
        const float burst = _clunkBand.Band(Noise()) * std::exp(-t / 0.006f);
        sum += _solenoid.Amp * (chirp + 0.6f * burst);
        t += _dt;
    }
    if (float& t = _disengage.T; t < 0.06f) {
        sum += _disengage.Amp * _tickBand.Band(Noise()) * std::exp(-t / 0.01f);
        t += _dt;
    }
    return sum;
}

float Accessories::Intake(float level, bool fires) {
    if (fires) _intakeEnv = 1;
    float sum = 0;
    if (level > Silence) {
        const float white = Noise();
        const float roar = _roar2.Process(_roar1.Process(white));
        sum = (Interior ? 1.6f : 1) * level * (0.55f + 0.45f * _intakeEnv) *
              (1.4f * _intakeBand1.Band(roar) + 0.6f * _intakeBand2.Band(roar) + 0.25f * _intakeLow.Low(white));
    }
    _intakeEnv *= 0.9975f;
    return sum;
}

float Accessories::Knock(float scale, bool fires) {
    if (fires && _profile.DieselKnock > 0 && Combustion) {
        _knockEnv = 1;
        _knockAmp = scale * _profile.DieselKnock * (0.25f + 0.45f * Load);
    }
    if (_knockEnv <= 0.001f) return 0;
    const float noise = Noise();
    const float sum = _knockAmp * _knockEnv * (0.9f * _knockBand.Band(noise) + 0.8f * _knockRing.Band(noise)) * 0.18f;
    _knockEnv *= 0.9971f;
    return sum;
}

float Accessories::ValveGear(float level, bool fires) {
    if (fires) _tickEnv = 1;
    if (_tickEnv <= 0.001f) return 0;
    const float sum = level * _tickEnv * _tickBand.Band(Noise()) * 0.02f;
    _tickEnv *= 0.992f;
    return sum;
}

float Accessories::Clunk() {
    float& t = _clunk.T;
    if (t >= 0.12f) return 0;
    _clunkPhase += _clunkHz * _dt;
    const float rattle = _clunkBand.Band(Noise()) * std::exp(-t / 0.006f);
    const float sum = _clunk.Amp * (0.8f * Sine(_clunkPhase) + 1.5f * rattle) * std::exp(-t / 0.025f);
    t += _dt;
    return sum;
}

float Accessories::Shake() {
    float& t = _shudder.T;
    if (t >= 0.35f) return 0;
    _shudderPhase += (38 - 20 * t) * _dt;
    const float sum = _shudder.Amp * Sine(_shudderPhase) * std::exp(-t / 0.09f) * std::min(1.0f, t / 0.004f);
    t += _dt;
    return sum;
}

void Accessories::Render(Block& left, Block& right, Block& sideChain, int n) {
    const Levels levels = BlockLevels();
    _master.GlideTo(MasterLevel, n);
    for (int i = 0; i < n; i++) {
        const bool fires = i == _firingAt;
        const float starter = Starter(levels);
        float sum = StarterLevel * (starter + StarterClicks());
        sum += Intake(levels.Intake, fires) + Knock(levels.KnockScale, fires) + ValveGear(levels.Mechanical, fires);
        if (levels.GearWhine > 0) {
            Turn(_gearWhinePhase, levels.GearWhineStep);
            sum += levels.GearWhine * Sine(_gearWhinePhase);
        }
        sum += Clunk() + Shake();
        const float master = _master.At(i);
        left[i] += sum * master;
        right[i] += sum * master;
        if (StarterLevel < 1) sideChain[i] += starter * (1 - StarterLevel) * master;
    }
    _firingAt = -1;
    for (Svf* filter : {&_starterBand, &_starterNoise, &_intakeBand1, &_intakeBand2, &_intakeLow, &_knockBand, &_knockRing,
                        &_tickBand, &_clunkBand})
        filter->Sanitize();
}

}  // namespace Torvane::Audio
