#include "audio/CycleSet.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <stdexcept>

#include "audio/AudioMath.h"
#include "base/Rounding.h"

namespace Torvane::Audio {

namespace {

constexpr float Infinite = std::numeric_limits<float>::max();

float LogDistance(float speed, float rpm) { return std::fabs(std::log(speed / std::max(1.0f, rpm))); }

// Quiet firings are lifted and loud ones lowered to their mean.
std::vector<float> NormalizeFirings(const std::int16_t* data, const std::vector<std::int32_t>& marks, std::int32_t firings) {
    std::vector<float> levels;
    for (std::int32_t i = 1; i <= firings; i++) {
        const std::int32_t before = (marks[i] - marks[i - 1]) / 2, after = (marks[i + 1] - marks[i]) / 2;
        double energy = 0;
        for (std::int32_t at = marks[i] - before; at < marks[i] + after; at++) energy += data[at] * data[at];
        levels.push_back(static_cast<float>(std::sqrt(energy / std::max(1, before + after))));
    }
    const float mean = std::accumulate(levels.begin(), levels.end(), 0.0f) / static_cast<float>(firings);
    for (float& level : levels) level = AudioMath::Clamp(mean / std::max(1e-6f, level), 0.33f, 3);
    return levels;
}

}  // namespace

CycleSet::CycleSet(const AudioBank& bank, std::string_view group)
    : Group(group), Data(bank.Data.data()), SampleRate(static_cast<float>(bank.SampleRate)) {
    const std::span<const std::int32_t> clips = bank.Group(group);
    if (clips.empty()) throw std::invalid_argument("bank " + bank.Name + " has no clips in group " + Group);
    const double firings = RoundHalfEven(bank.Clips[clips[0]].P[ClipParam::Firings]);

    std::array<std::vector<std::int32_t>, LoadClasses> classes;
    for (const std::int32_t index : clips) {
        const AudioClipInfo& clip = bank.Clips[index];
        if (!(firings >= 1) || static_cast<double>(clip.Markers.size()) < firings + 2)
            throw std::invalid_argument("bank " + bank.Name + ": clip " + clip.Name + " lacks marks of its firings");
        if (!(clip.P[ClipParam::Rpm] > 0))
            throw std::invalid_argument("bank " + bank.Name + ": clip " + clip.Name + " lacks its speed");
        FiringsPerCycle = static_cast<std::int32_t>(firings);

        Cycle cycle{.First = clip.Offset, .End = clip.Offset + clip.Length};
        for (const std::int32_t marker : clip.Markers) cycle.Marks.push_back(clip.Offset + marker);
        cycle.Rpm = clip.P[ClipParam::Rpm];
        const float energy = clip.P[ClipParam::Energy];
        cycle.Norm = clip.Scale / (energy > 0 ? energy : std::max(1e-5f, clip.P[ClipParam::Rms]));
        cycle.FiringNorm = NormalizeFirings(Data, cycle.Marks, FiringsPerCycle);
        const float periodicity = clip.P[ClipParam::Periodicity];
        cycle.Quality = periodicity > 0 ? periodicity : 0.6f;

        const float load = clip.P[ClipParam::Load];
        classes[load < 0.25f ? 0 : load > 0.75f ? 2 : 1].push_back(static_cast<std::int32_t>(Cycles.size()));
        Cycles.push_back(std::move(cycle));
    }
    for (std::size_t i = 0; i < LoadClasses; i++) {
        Speeds& speeds = _classes[i];
        speeds.Index = std::move(classes[i]);
        std::stable_sort(speeds.Index.begin(), speeds.Index.end(),
                         [&](std::int32_t a, std::int32_t b) { return Cycles[a].Rpm < Cycles[b].Rpm; });
        for (const std::int32_t index : speeds.Index) speeds.Rpm.push_back(Cycles[index].Rpm);
    }
}

std::int32_t CycleSet::Speeds::At(float rpm) const {
    const auto found = std::lower_bound(Rpm.begin(), Rpm.end(), rpm);
    return static_cast<std::int32_t>(found == Rpm.end() ? Rpm.size() - 1 : found - Rpm.begin());
}

float CycleSet::Speeds::Distance(float rpm) const {
    if (Rpm.empty()) return Infinite;
    const std::int32_t at = At(rpm);
    const float distance = LogDistance(Rpm[at], rpm);
    return at == 0 ? distance : std::min(distance, LogDistance(Rpm[at - 1], rpm));
}

float CycleSet::NearestLogDistance(LoadClass load, float rpm) const {
    return _classes[static_cast<std::size_t>(load)].Distance(rpm);
}

std::int32_t CycleSet::Pick(LoadClass load, float rpm, Rng& rng, std::int32_t avoid, std::int32_t spread) const {
    // Another class serves where this one has nothing near the speed.
    const Speeds* speeds = &_classes[static_cast<std::size_t>(load)];
    float distance = speeds->Distance(rpm);
    for (const Speeds& other : _classes) {
        if (&other == speeds || distance <= 0.2f) continue;
        if (const float d = other.Distance(rpm); d < distance - 0.1f) {
            speeds = &other;
            distance = d;
        }
    }

    const auto count = static_cast<std::int32_t>(speeds->Index.size());
    const std::int32_t nearest = speeds->At(rpm);
    std::int32_t start = std::max(0, nearest - spread / 2);
    const std::int32_t end = std::min(count - 1, start + spread - 1);
    start = std::max(0, end - spread + 1);

    std::int32_t best = speeds->Index[nearest];
    float bestScore = -1;
    for (std::int32_t i = start; i <= end; i++) {
        const std::int32_t index = speeds->Index[i];
        if (index == avoid && end > start) continue;
        const float quality = Cycles[index].Quality;
        const float score = quality * quality * rng.Next() / (LogDistance(speeds->Rpm[i], rpm) + 0.02f);
        if (score > bestScore) {
            best = index;
            bestScore = score;
        }
    }
    return best;
}

}  // namespace Torvane::Audio
