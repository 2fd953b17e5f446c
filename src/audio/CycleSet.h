#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "audio/AudioBank.h"
#include "audio/Rng.h"

namespace Torvane::Audio {

enum class LoadClass : std::uint8_t { Off, Part, On };

/// A library of engine cycles, each a clip with its firings marked, found by speed and load. Immutable; the bank must
/// outlive it.
class CycleSet {
public:
    static constexpr std::size_t LoadClasses = 3;

    struct Cycle {
        std::int32_t First, End;          ///< in Data
        std::vector<std::int32_t> Marks;  ///< in Data: the firing before the cycle, its own, the one after it
        float Rpm;
        float Norm;                     ///< brings its samples to level 1
        std::vector<float> FiringNorm;  ///< brings each firing to the cycle's level
        float Quality;
    };

    /// Throws when the group has no clips or one of them lacks its marks.
    CycleSet(const AudioBank& bank, std::string_view group);

    std::string Group;
    const std::int16_t* Data;
    float SampleRate;  ///< Hz
    std::int32_t FiringsPerCycle;
    std::vector<Cycle> Cycles;

    /// How far the nearest cycle of the class is from this speed, as a logarithm of their ratio.
    float NearestLogDistance(LoadClass load, float rpm) const;
    /// One of the cycles around this speed by chance, the nearest most often; not the one to avoid, if there is another.
    std::int32_t Pick(LoadClass load, float rpm, Rng& rng, std::int32_t avoid, std::int32_t spread) const;

private:
    /// A load class by rising speed.
    struct Speeds {
        std::vector<std::int32_t> Index;
        std::vector<float> Rpm;

        /// The first that is not slower, else the last.
        std::int32_t At(float rpm) const;
        float Distance(float rpm) const;
    };

    std::array<Speeds, LoadClasses> _classes;
};

}  // namespace Torvane::Audio
