#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <limits>
#include <span>
#include <vector>

#include "audio/AudioBank.h"
#include "audio/Block.h"
#include "audio/Rng.h"

namespace Torvane::Audio {

/// Afterfire: bangs, crackles and trains of them. A pop waits for the next exhaust pulse, and the engine is turned down
/// for a moment under it.
class PopSystem {
public:
    /// The peak of a bang of energy 1.
    static constexpr float PopRef = 0.95f;

    explicit PopSystem(float sampleRate) : _fs(sampleRate) {}
    /// The bank must outlive this.
    void SetBank(const AudioBank& bank);
    void Reset();

    // Set before each block
    float OnsetGain = 1;
    float EnergyExponent = 0.7f, EnergyCap = 1.6f;
    /// The user's, 0..2; from any thread.
    std::atomic<float> Level = 1;

    /// Begins a block of n samples, before anything else is called for it. Offsets are samples in it.
    void BeginBlock(int n);
    void OnExhaustEvent(int offset);
    /// A negative extraDuckDb makes room at once and keeps the bang short.
    void Bang(float energy, int offset, float body, int maxFollowUps, float extraDuckDb);
    void Render(Block& left, Block& right, int n);

    // A train: pops that grow rarer until its time is over
    void StartTrain(float energy, int offset, float seconds, float body);
    /// physics is how ready the exhaust is to burn, 0..1.
    void UpdateTrain(float physics, float density);
    /// Lets a train last so long; never shortens it.
    void ExtendTrain(float seconds);
    void TrainKick(int offset);
    void EndTrain();
    bool TrainActive() const { return _train.Active; }

    /// How much room they need in the engine's sound, 0..1: none where the user has turned them off.
    float Room() const { return std::min(1.0f, Level.load(std::memory_order_relaxed)); }
    /// What the engine is to be turned down by, never positive.
    float DuckDb() const { return _duckDb * Room(); }
    std::int64_t PopsFired() const { return _popsFired; }
    std::int64_t CracklesFired() const { return _cracklesFired; }
    /// Told of each pop: the samples before it, its energy, and whether it is a bang.
    std::function<void(std::int64_t, float, bool)> DebugTriggerHook;

private:
    struct Clip {
        std::span<const std::int16_t> Samples;
        float Peak = 1;
    };
    struct Kind {
        std::vector<Clip> Clips;
        std::int32_t Last = -1;
    };
    struct Voice {
        static constexpr double Never = std::numeric_limits<double>::max();

        bool Active = false;
        int Delay = 0;  // samples
        std::span<const std::int16_t> Samples;
        double Pos = 0, Inc = 0;
        float Gain = 0, PanL = 0, PanR = 0;
        double FadeAt = Never, FadeLength = 1;
    };
    struct Pending {
        bool Used = false;
        std::int64_t Earliest = 0, Latest = 0;
        float Energy = 0, Body = 1;
        bool Bang = true;
        bool Short = false;
        bool Train = false;
        int MaxFollowUps = 0;
    };
    struct Train {
        bool Active = false;
        bool Final = false;  // its last cluster is placed
        std::int64_t At = 0, Next = 0, Last = 0;
        float Seconds = 1, Physics = 1, Density = 1, Body = 1;
        int Big = 0;
    };

    std::int64_t Samples(float seconds) const { return static_cast<std::int64_t>(_fs * seconds); }
    std::int64_t TimeOf(int offset) const { return _blockStart + std::max(0, offset); }
    void Queue(Pending pop, float maxWait);
    void Fire(Pending& pop, int offset);
    void Trigger(const Pending& pop, int offset);
    void Duck(float depthDb, float seconds);
    void FollowUps(const Pending& pop, int offset);
    void Sound(Voice& voice, Block& left, Block& right, int n);

    std::int64_t Gap(float progress);
    float Progress(std::int64_t at) const;
    void Cluster(std::int64_t at, float progress, bool kicked);
    void QueueTrainPop(std::int64_t at, float energy, bool bang, float maxWait);

    const float _fs;
    float _bankRate = 0;
    Kind _bangs, _cracks;
    std::array<Voice, 12> _voices;
    std::array<Pending, 16> _pending;
    Rng _rng{166963057};
    std::int64_t _blockStart = 0, _blockEnd = 0;  // in samples since the beginning
    Train _train;
    float _duckDb = 0, _duckHold = 0;  // s
    std::int64_t _popsFired = 0, _cracklesFired = 0;
};

}  // namespace Torvane::Audio
