#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/OrderedMap.h"

namespace Torvane::Audio {

/// What a clip's parameters mean, by their index.
namespace ClipParam {
enum Index : std::size_t {
    Rpm,          ///< speed of the cycle
    Load,         ///< 0..1
    Rms,          ///< level over the whole clip
    Head,         ///< samples
    Period,       ///< samples
    Tail,         ///< samples
    Firings,      ///< in the cycle
    Energy,       ///< level over the cycle
    LowShare,     ///< of the energy
    Centroid,     ///< Hz
    Run,          ///< the run that the cycle was cut from
    RunIndex,     ///< its place in the run
    RpmSlope,     ///< rpm/s
    Periodicity,  ///< how regular the cycle is, 0..1
    Count = 16
};
}  // namespace ClipParam

struct AudioClipInfo {
    std::string Name, Group;
    std::int32_t Offset = 0;  ///< in the bank's samples
    std::int32_t Length = 0;  ///< samples
    float Scale = 0;          ///< the level of one step of its samples
    std::vector<float> P;     ///< at least ClipParam::Count
    /// Ascending, counted from the clip's first sample.
    std::vector<std::int32_t> Markers;

    /// 0 for a parameter that the file does not have.
    float Get(std::size_t p) const { return p < P.size() ? P[p] : 0; }
};

/// The clips of one file. Never changes after loading, so every thread may read it.
class AudioBank {
public:
    static constexpr std::int32_t Version = 1;

    /// Throws when anything in the file is wrong.
    static AudioBank Load(std::string_view bytes, std::string_view name);

    struct ClipSource {
        std::string Name, Group;
        std::vector<float> Samples;
        std::array<float, ClipParam::Count> P{};
        std::vector<std::int32_t> Markers;
    };
    /// The file that holds these clips.
    static std::string Write(std::int32_t sampleRate, std::string_view info, std::span<const ClipSource> clips);

    std::string Name, Info;
    std::int32_t SampleRate = 0;  ///< Hz
    /// A few zeros follow the last clip, for readers that interpolate.
    std::vector<std::int16_t> Data;
    std::vector<AudioClipInfo> Clips;

    std::span<const std::int16_t> Samples(const AudioClipInfo& clip) const {
        return {Data.data() + clip.Offset, static_cast<std::size_t>(clip.Length)};
    }
    /// The clips of a group by their index, in file order; empty for an unknown group.
    std::span<const std::int32_t> Group(std::string_view group) const;
    bool HasGroup(std::string_view group) const { return !Group(group).empty(); }
    /// The first clip of this name, or -1.
    std::int32_t Find(std::string_view clipName) const;
    /// The clips of each group; groups stand in the order in which they first appear.
    const OrderedMap<std::vector<std::int32_t>>& Groups() const { return _groups; }
    std::size_t MemoryBytes() const { return Data.size() * sizeof(std::int16_t); }

private:
    OrderedMap<std::vector<std::int32_t>> _groups;
};

}  // namespace Torvane::Audio
