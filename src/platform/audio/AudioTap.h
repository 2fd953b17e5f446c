#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <span>

namespace Torvane::Platform {

/// What was played last on the first channel. One thread writes, another reads; neither waits.
class AudioTap {
public:
    static constexpr std::size_t SpectrumBins = 2048;

    AudioTap();
    ~AudioTap();

    void Write(std::span<const float> block, int channels);

    /// Oldest first; at most half a second. Silence before anything was played.
    void Latest(std::span<float> samples) const;
    /// Magnitudes from 0 Hz to half the sample rate. A full-scale sine comes to about 1.
    void Spectrum(std::span<float, SpectrumBins> magnitudes) const;

private:
    struct Transform;
    /// Far more than is read at once, so that the writer doesn't catch up with the reader.
    std::array<std::atomic<float>, 65536> _samples{};
    std::atomic<std::uint64_t> _written = 0;
    std::unique_ptr<Transform> _transform;
};

}  // namespace Torvane::Platform
