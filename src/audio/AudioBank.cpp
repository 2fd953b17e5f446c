#include "audio/AudioBank.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <stdexcept>

#include "audio/AudioMath.h"
#include "audio/Rng.h"
#include "base/Rounding.h"

namespace Torvane::Audio {

// The file is little-endian and read as it lies.
static_assert(std::endian::native == std::endian::little);

namespace {

constexpr std::string_view Magic = "QVAB";
constexpr std::size_t Padding = 8;
constexpr float FullScale = 32767;
/// A clip without name, group, parameters and markers.
constexpr std::size_t SmallestClip = 28;
constexpr std::int32_t LowestRate = 4000, HighestRate = 384000;

class Reader {
public:
    Reader(std::string_view bytes, std::string_view name) : _left(bytes), _name(name) {}

    [[noreturn]] void Fail(const std::string& what) const {
        throw std::runtime_error("audio bank " + std::string(_name) + ": " + what);
    }
    /// Refuses more entries than the rest of the file can hold.
    std::string_view Take(std::int64_t count, std::size_t entryBytes = 1) {
        if (count < 0 || static_cast<std::uint64_t>(count) > _left.size() / entryBytes) Fail("the file ends early");
        const std::string_view taken = _left.substr(0, static_cast<std::size_t>(count) * entryBytes);
        _left.remove_prefix(taken.size());
        return taken;
    }
    template <class T>
    T Read() {
        T value;
        std::memcpy(&value, Take(1, sizeof(T)).data(), sizeof(T));
        return value;
    }
    float Number() {
        const float value = Read<float>();
        if (!std::isfinite(value)) Fail("a value is not a number");
        return value;
    }
    std::string String() { return std::string(Take(std::max(0, Read<std::int32_t>()))); }
    std::size_t Left() const { return _left.size(); }

private:
    std::string_view _left, _name;
};

class Writer {
public:
    std::string Bytes;

    template <class T>
    void Add(const T* values, std::size_t count) {
        Bytes.append(reinterpret_cast<const char*>(values), count * sizeof(T));
    }
    template <class T>
    void Add(T value) {
        Add(&value, 1);
    }
    void Count(std::size_t count) { Add(static_cast<std::int32_t>(count)); }
    void String(std::string_view text) {
        Count(text.size());
        Add(text.data(), text.size());
    }
};

float Peak(std::span<const float> samples) {
    float peak = 0;
    for (const float x : samples) peak = std::max(peak, std::fabs(x));
    return peak == 0 ? 1 : peak;
}

}  // namespace

AudioBank AudioBank::Load(std::string_view bytes, std::string_view name) {
    Reader file(bytes, name);
    if (!bytes.starts_with(Magic)) throw std::runtime_error("not an audio bank: " + std::string(name));
    file.Take(Magic.size());
    if (const auto version = file.Read<std::int32_t>(); version != Version)
        file.Fail("version " + std::to_string(version) + " (expected " + std::to_string(Version) + ")");

    AudioBank bank;
    bank.Name = name;
    bank.SampleRate = file.Read<std::int32_t>();
    if (bank.SampleRate < LowestRate || bank.SampleRate > HighestRate)
        file.Fail("sample rate " + std::to_string(bank.SampleRate));
    const auto clipCount = file.Read<std::int32_t>();
    const auto totalSamples = file.Read<std::int32_t>();
    bank.Info = file.String();
    if (clipCount < 0 || static_cast<std::size_t>(clipCount) > file.Left() / SmallestClip) file.Fail("the file ends early");
    if (totalSamples < 0 || static_cast<std::size_t>(totalSamples) > file.Left() / sizeof(std::int16_t))
        file.Fail("the file ends early");

    bank.Clips.reserve(clipCount);
    for (std::int32_t i = 0; i < clipCount; i++) {
        AudioClipInfo& clip = bank.Clips.emplace_back();
        clip.Name = file.String();
        clip.Group = file.String();
        clip.Offset = file.Read<std::int32_t>();
        clip.Length = file.Read<std::int32_t>();
        if (clip.Offset < 0 || clip.Length < 0 || clip.Length > totalSamples - clip.Offset)
            file.Fail("clip " + clip.Name + " lies outside the samples");
        clip.Scale = file.Number() / FullScale;

        Reader params(file.Take(file.Read<std::int32_t>(), sizeof(float)), name);
        clip.P.reserve(std::max<std::size_t>(ClipParam::Count, params.Left() / sizeof(float)));
        while (params.Left()) clip.P.push_back(params.Number());
        if (clip.P.size() < ClipParam::Count) clip.P.resize(ClipParam::Count);

        Reader markers(file.Take(file.Read<std::int32_t>(), sizeof(std::int32_t)), name);
        clip.Markers.reserve(markers.Left() / sizeof(std::int32_t));
        while (markers.Left()) {
            const auto marker = markers.Read<std::int32_t>();
            if (marker < 0 || marker >= clip.Length || (!clip.Markers.empty() && marker < clip.Markers.back()))
                file.Fail("clip " + clip.Name + " has a marker out of place");
            clip.Markers.push_back(marker);
        }

        auto* group = bank._groups.Find(clip.Group);
        (group ? *group : bank._groups.Set(clip.Group, {})).push_back(i);
    }

    const std::string_view pcm = file.Take(totalSamples, sizeof(std::int16_t));
    bank.Data.resize(static_cast<std::size_t>(totalSamples) + Padding);
    std::memcpy(bank.Data.data(), pcm.data(), pcm.size());
    return bank;
}

std::string AudioBank::Write(std::int32_t sampleRate, std::string_view info, std::span<const ClipSource> clips) {
    std::size_t totalSamples = 0;
    for (const ClipSource& clip : clips) totalSamples += clip.Samples.size();

    Writer file;
    file.Add(Magic.data(), Magic.size());
    file.Add(Version);
    file.Add(sampleRate);
    file.Count(clips.size());
    file.Count(totalSamples);
    file.String(info);
    std::size_t offset = 0;
    for (const ClipSource& clip : clips) {
        file.String(clip.Name);
        file.String(clip.Group);
        file.Count(offset);
        file.Count(clip.Samples.size());
        file.Add(Peak(clip.Samples));
        file.Count(clip.P.size());
        file.Add(clip.P.data(), clip.P.size());
        file.Count(clip.Markers.size());
        file.Add(clip.Markers.data(), clip.Markers.size());
        offset += clip.Samples.size();
    }
    Rng dither(0x2545F491);
    for (const ClipSource& clip : clips) {
        const double scale = static_cast<double>(FullScale) / Peak(clip.Samples);
        for (const float x : clip.Samples) {
            const double noise = ((dither.NextUInt() & 0xFFFF) / 65536.0 - 0.5) * 0.9;
            file.Add(static_cast<std::int16_t>(AudioMath::Clamp(RoundHalfEven(x * scale + noise), -32768, 32767)));
        }
    }
    return std::move(file.Bytes);
}

std::int32_t AudioBank::Find(std::string_view clipName) const {
    const auto found = std::ranges::find(Clips, clipName, &AudioClipInfo::Name);
    return found == Clips.end() ? -1 : static_cast<std::int32_t>(found - Clips.begin());
}

std::span<const std::int32_t> AudioBank::Group(std::string_view group) const {
    const std::vector<std::int32_t>* clips = _groups.Find(group);
    return clips ? std::span<const std::int32_t>(*clips) : std::span<const std::int32_t>();
}

}  // namespace Torvane::Audio
