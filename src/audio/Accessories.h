#pragma once

#include <span>

#include "audio/AudioBank.h"
#include "audio/Block.h"
#include "audio/EngineAudioProfile.h"
#include "audio/Filters.h"
#include "audio/GlidingGain.h"
#include "audio/Rng.h"

namespace Torvane::Audio {

/// The mechanical sounds around the engine's voice: starter, intake roar, diesel knock, valve gear, gear whine, the clunk
/// of a gear change and the shudder of an engine that stops.
class Accessories {
public:
    /// The profile and the bank with the starter's clips must outlive it; without a bank the starter is synthesised.
    Accessories(float sampleRate, const EngineAudioProfile& profile, const AudioBank* shots);

    // Set before each Render
    float Rpm = 0;
    float ThrottleArea = 0, Load = 0, Clutch = 0;  ///< 0..1
    float SpeedKph = 0, Gear = 0;
    bool Combustion = false, Cranking = false, Running = false, Interior = false;
    float MasterLevel = 1;   ///< under a pop below 1
    float StarterLevel = 1;  ///< 0..2

    void StarterEngage();
    void StarterRelease();
    /// The engine fires at a sample of the next Render: a compression while cranking, a suck of air while running.
    void OnFiring(int sample);
    void ShiftClunk(bool engage, float strength);
    void Shudder(float strength);

    /// Adds n samples to both sides. What the user turned the starter down by goes into the side chain.
    void Render(Block& left, Block& right, Block& sideChain, int n);

private:
    /// A sound that runs for some time after it was struck.
    struct Strike {
        static constexpr float Idle = 10;
        float T = Idle;  // s since then
        float Amp = 0;
    };
    struct Shot {
        std::span<const std::int16_t> Clip;
        float Norm = 0;  // brings its samples to level 1
        double Pos = -1;
    };
    /// What holds for a whole block.
    struct Levels {
        float Intake, Mechanical, GearWhine, KnockScale;
        float StarterCoef, StarterStep, GearWhineStep;
    };

    Levels BlockLevels() const;
    float Starter(const Levels& levels);
    float SynthesizedStarter(float step);
    float StarterClips();
    float StarterClicks();
    float Intake(float level, bool fires);
    float Knock(float scale, bool fires);
    float ValveGear(float level, bool fires);
    float Clunk();
    float Shake();
    float Noise() { return _rng.NextSigned(); }

    const float _fs, _dt;
    const EngineAudioProfile& _profile;
    Rng _rng{0x51ED270B};

    float _starterGain = 0, _starterTarget = 0, _crankEnv = 0;
    float _starterPhase1 = 0, _starterPhase2 = 0;
    Svf _starterBand, _starterNoise;
    Shot _crank, _engage;
    float _shotRate = 1;  // of the clips against the output
    Strike _solenoid, _disengage;

    Svf _intakeBand1, _intakeBand2, _intakeLow;
    OnePole _roar1, _roar2;
    float _intakeEnv = 0;

    Svf _knockBand, _knockRing;
    float _knockEnv = 0, _knockAmp = 0;
    Svf _tickBand;
    float _tickEnv = 0;
    float _gearWhinePhase = 0;

    Strike _clunk, _shudder;
    Svf _clunkBand;
    float _clunkHz = 0, _clunkPhase = 0, _shudderPhase = 0;

    GlidingGain _master;
    int _firingAt = -1;  // sample of the next Render
};

}  // namespace Torvane::Audio
