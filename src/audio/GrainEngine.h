#pragma once

#include <cstdint>
#include <functional>

#include "audio/Block.h"
#include "audio/CycleSet.h"
#include "audio/EngineAudioProfile.h"

namespace Torvane::Audio {

/// The engine's voice: one grain of a computed cycle a firing, laid on the simulated crank, fading in from the firing
/// before and out to the next. What plays is mixed from the load classes of one or two cycle libraries.
class GrainEngine {
public:
    static constexpr int Buses = 4;
    static constexpr int MaxGrains = 32;
    static constexpr int MaxSlots = 64;

    /// Libraries and profile must outlive the voice; there may be no donor.
    GrainEngine(float sampleRate, const CycleSet& source, const EngineAudioProfile& profile, const CycleSet* donor);

    // Set before each Render
    float Rpm = 0;   ///< at the end of the block; 0 stops every grain
    float Load = 0;  ///< 0..1
    bool Combustion = true;
    bool LimiterCut = false;  ///< nothing burns then, which is all that is heard of it
    float LevelGain = 1;
    std::array<float, MaxSlots> SlotEnergy;  ///< of the cylinders, about 1

    /// Told of each firing: the sample in the block.
    std::function<void(int)> OnFiring;

    /// Adds n samples to the buses, which belong to the cylinder banks. The speed glides from rpmStart to Rpm.
    void Render(std::array<Block, Buses>& buses, int n, float rpmStart);
    void Reset();
    /// Grains that sounded at the end of the last block.
    int ActiveGrains() const { return _activeGrains; }

private:
    struct Grain {
        bool Active = false;
        std::int32_t Bus = 0;
        const std::int16_t* Data = nullptr;
        double Pos = 0, Inc = 0;           // in Data
        double First = 0, End = 0;         // of what may be read
        double ThA = 0, ThC = 0, ThB = 0;  // silent, full and silent again, crank degrees
        double PerRise = 0, PerFall = 0;
        float Gain = 0;
        // A grain that is stretched fades out before it runs into the neighbouring firings.
        bool EdgeTaper = false;
        double EdgeLo = 0, EdgeHi = 0, PerEdge = 0;
    };
    /// One load class of one library. The donor's follow those of the main library.
    struct Stream {
        std::int32_t Cycle = -1;
        std::int32_t NextFiring = 1;
        float Weight = 0;
    };
    /// Where a grain lies on the crank, and the turn of the crank in a sample.
    struct Span {
        double ThA, ThC, ThB, Step;
    };

    double SlotAngle(std::int64_t cycle, std::size_t slot) const;
    void Advance();
    void WeighStreams();
    void ScheduleFiring(const Span& span);
    /// The mark of the firing to play next; moves the stream on.
    std::int32_t NextMark(Stream& stream, const CycleSet& library, LoadClass load, float rpm, bool sequence);
    void SoundGrains(std::array<Block, Buses>& buses, const double* theta, int begin, int end);
    Grain& FreeGrain();

    const float _fs;
    const CycleSet& _source;
    const CycleSet* _donor;
    const EngineAudioProfile& _profile;
    std::array<Grain, MaxGrains> _grains;
    std::array<Stream, 2 * CycleSet::LoadClasses> _streams;
    Rng _rng{305441741};
    double _theta = 0;      // crank degrees, never wrapped
    double _nextCross = 0;  // of the next firing
    std::size_t _nextSlot = 0;
    std::int64_t _cycle = 0;
    int _activeGrains = 0;
};

}  // namespace Torvane::Audio
