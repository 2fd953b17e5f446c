#include "platform/audio/AudioTap.h"

#include <kiss_fftr.h>

#include <cmath>
#include <numbers>

namespace Torvane::Platform {

namespace {
constexpr std::size_t Length = 2 * AudioTap::SpectrumBins;
}

struct AudioTap::Transform {
    kiss_fftr_cfg Plan = kiss_fftr_alloc(Length, 0, nullptr, nullptr);
    /// Blackman-Harris, scaled so that a sine keeps its amplitude.
    std::array<float, Length> Window;
    std::array<float, Length> Samples;
    std::array<kiss_fft_cpx, Length / 2 + 1> Result;

    Transform() {
        constexpr double A[] = {0.35875, 0.48829, 0.14128, 0.01168};
        for (std::size_t i = 0; i < Length; ++i) {
            const double angle = 2 * std::numbers::pi * static_cast<double>(i) / Length;
            const double window = A[0] - A[1] * std::cos(angle) + A[2] * std::cos(2 * angle) - A[3] * std::cos(3 * angle);
            Window[i] = static_cast<float>(window / (A[0] * Length / 2));
        }
    }
    ~Transform() { kiss_fftr_free(Plan); }
};

AudioTap::AudioTap() : _transform(std::make_unique<Transform>()) {}
AudioTap::~AudioTap() = default;

void AudioTap::Write(std::span<const float> block, int channels) {
    std::uint64_t written = _written.load(std::memory_order_relaxed);
    for (std::size_t i = 0; i < block.size(); i += static_cast<std::size_t>(channels))
        _samples[written++ % _samples.size()].store(block[i], std::memory_order_relaxed);
    _written.store(written, std::memory_order_release);
}

void AudioTap::Latest(std::span<float> samples) const {
    // Before the first sample lies silence: the ring begins with zeros.
    std::uint64_t from = _written.load(std::memory_order_acquire) + _samples.size() - samples.size();
    for (float& sample : samples) sample = _samples[from++ % _samples.size()].load(std::memory_order_relaxed);
}

void AudioTap::Spectrum(std::span<float, SpectrumBins> magnitudes) const {
    Latest(_transform->Samples);
    for (std::size_t i = 0; i < Length; ++i) _transform->Samples[i] *= _transform->Window[i];
    kiss_fftr(_transform->Plan, _transform->Samples.data(), _transform->Result.data());
    for (std::size_t i = 0; i < SpectrumBins; ++i) magnitudes[i] = std::hypot(_transform->Result[i].r, _transform->Result[i].i);
}

}  // namespace Torvane::Platform
