#include "sample-banks/Shots.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include "audio/Filters.h"
#include "audio/Rng.h"
#include "base/Angles.h"

namespace Torvane::SampleBanks {

using Audio::Biquad;
using Audio::Rng;

namespace {

constexpr int Fs = 48000;

/// A band of noise that dies on its own.
struct Band {
    float Hz, Strength, Seconds;
};

struct PopShape {
    float Drive;
    float Seconds;
    float Wave;      // length of the pressure wave, s
    float Hz, Ring;  // of the pipe, and how long it rings, s
    std::array<Band, 3> Noise;
};

std::vector<float> Pop(std::uint32_t seed, const PopShape& shape) {
    struct Mode {
        float Hz, Gain, Seconds;
    };
    struct Noise {
        Biquad Filter;
        float Gain, Seconds;
    };
    Rng rng(seed);
    std::array<Mode, 5> modes;
    constexpr std::array<float, 5> Partials = {1, 2.9f, 4.8f, 6.7f, 9.1f}, Gains = {1, 0.7f, 0.5f, 0.35f, 0.25f};
    for (std::size_t i = 0; i < modes.size(); i++)
        modes[i] = {shape.Hz * Partials[i] * (1 + 0.04f * rng.NextSigned()), Gains[i],
                    shape.Ring / (1 + 0.35f * static_cast<float>(i))};
    std::vector<Noise> bands;
    for (const Band& band : shape.Noise) {
        if (band.Strength == 0) continue;
        Noise& noise = bands.emplace_back();
        noise.Filter.SetBandpass(Fs, band.Hz * (1 + 0.15f * rng.NextSigned()), 0.5f);
        noise.Gain = band.Strength;
        noise.Seconds = band.Seconds * (1 + 0.2f * rng.NextSigned());
    }

    std::vector<float> dry(static_cast<std::size_t>(std::lround(shape.Seconds * Fs)));
    for (std::size_t i = 0; i < dry.size(); i++) {
        const float t = static_cast<float>(i) / Fs;
        const float white = rng.NextSigned();
        float x = 1.3f * (1 - t / shape.Wave) * std::exp(-t / shape.Wave);
        for (const Mode& mode : modes) x += 0.8f * mode.Gain * std::sin(TwoPi * mode.Hz * t) * std::exp(-t / mode.Seconds);
        for (Noise& noise : bands) x += noise.Gain * noise.Filter.Process(white) * std::exp(-t / noise.Seconds);
        dry[i] = std::tanh(shape.Drive * x) * std::min(1.0f, t / 0.00015f);
    }

    // Three dull echoes from around.
    struct Echo {
        std::size_t At;
        float Gain;
    };
    const auto echo = [&rng](float from, float to, float gain) {
        return Echo{static_cast<std::size_t>(std::lround(rng.Range(from, to) * Fs)), gain};
    };
    const std::array<Echo, 3> echoes = {echo(0.019f, 0.031f, 0.16f), echo(0.047f, 0.068f, 0.11f), echo(0.09f, 0.13f, 0.07f)};
    Biquad far, top;
    far.SetLowpass(Fs, 900, 0.6f);
    top.SetLowpass(Fs, 6500, 0.6f);
    std::vector<float> out(dry.size());
    for (std::size_t i = 0; i < out.size(); i++) {
        float around = 0;
        for (const Echo& e : echoes)
            if (i >= e.At) around += e.Gain * dry[i - e.At];
        const float fade = static_cast<float>(out.size() - i) / (0.3f * static_cast<float>(out.size()));
        out[i] = (top.Process(dry[i]) + far.Process(around)) * std::min(1.0f, fade);
    }
    return out;
}

double Rms(const std::vector<float>& samples) {
    double energy = 0;
    for (const float x : samples) energy += x * x;
    return std::sqrt(energy / static_cast<double>(samples.size()));
}

// Takes the tips off, as metal around a motor does.
void Press(std::vector<float>& samples) {
    const auto room = static_cast<float>(1.5 * Rms(samples));
    for (float& x : samples) x = std::tanh(x / room);
}

/// A starter turning an engine over, as it sounds at the speed it is played at.
struct Crank {
    std::string_view Group;
    float CompressionsPerSecond;
    int Compressions;  // in the loop
    float GearHz;
    float Labour;  // how much a compression slows the motor
};

// The loop must close: the gear turns a whole number of teeth, and noise and filters run round it once before.
std::vector<float> CrankLoop(std::uint32_t seed, const Crank& crank) {
    const auto n =
        static_cast<std::size_t>(std::lround(static_cast<float>(crank.Compressions) / crank.CompressionsPerSecond * Fs));
    Rng rng(seed);
    std::vector<float> heaviness;
    for (int i = 0; i < crank.Compressions; i++) heaviness.push_back(1 + 0.2f * rng.NextSigned());
    std::vector<float> white(n);
    for (float& x : white) x = rng.NextSigned();

    const auto load = [&](std::size_t i) {
        const float at = static_cast<float>(i) * static_cast<float>(crank.Compressions) / static_cast<float>(n);
        const float phase = at - std::floor(at);
        // Slowly against the compression, then the piston springs back.
        const float squeeze = phase < 0.7f ? std::pow(phase / 0.7f, 2.0f) : std::pow((1 - phase) / 0.3f, 2.0f);
        return squeeze * heaviness[static_cast<std::size_t>(at) % heaviness.size()];
    };
    double turned = 0;
    for (std::size_t i = 0; i < n; i++) turned += (1 - crank.Labour * load(i)) / Fs;
    const double gearHz = std::round(crank.GearHz * turned) / turned;

    Biquad brushes, block, housing;
    brushes.SetBandpass(Fs, 1700, 0.8f);
    housing.SetPeak(Fs, 2.6f * crank.GearHz, 1.5f, 6);
    block.SetBandpass(Fs, 95, 0.7f);
    std::vector<float> loop(n);
    for (int round = 0; round < 2; round++) {
        double gear = 0;
        for (std::size_t i = 0; i < n; i++) {
            const float labour = load(i);
            gear += gearHz * (1 - crank.Labour * labour) / Fs;
            const auto tooth = [&gear](double harmonic, double phase) {
                return static_cast<float>(std::sin(Tau * (harmonic * gear + phase)));
            };
            const float whine = tooth(1, 0) + 0.55f * tooth(2, 0.2) + 0.35f * tooth(3, 0.45) + 0.3f * tooth(0.5, 0.1);
            const float level = 0.75f + 0.45f * labour;
            const float thump = 14 * block.Process(labour > 0.9f ? 0.2f * white[i] + 0.25f : 0.2f * white[i] * labour);
            loop[i] = level * (0.3f * housing.Process(whine) + 0.9f * brushes.Process(white[i])) + 0.5f * thump;
        }
    }
    Press(loop);
    // Begins where it is quiet, since silence comes before the first sample.
    std::size_t quietest = 0;
    for (std::size_t i = 1; i < n; i++)
        if (std::fabs(loop[i]) + std::fabs(loop[i - 1]) < std::fabs(loop[quietest]) + std::fabs(loop[(quietest + n - 1) % n]))
            quietest = i;
    std::rotate(loop.begin(), loop.begin() + static_cast<std::ptrdiff_t>(quietest), loop.end());
    // What plays it reads two samples ahead.
    loop.push_back(loop[0]);
    loop.push_back(loop[1]);
    return loop;
}

// The pinion strikes the ring gear twice, then the motor runs up.
std::vector<float> Engage() {
    constexpr float Seconds = 0.28f, SecondStrike = 0.011f;
    Rng rng(7011);
    Biquad metal, brushes;
    metal.SetBandpass(Fs, 2300, 1.2f);
    brushes.SetBandpass(Fs, 1500, 0.8f);
    std::vector<float> out(static_cast<std::size_t>(Seconds * Fs));
    float gear = 0;
    for (std::size_t i = 0; i < out.size(); i++) {
        const float t = static_cast<float>(i) / Fs;
        const auto strike = [t](float at, float gain) {
            if (t < at) return 0.0f;
            const float s = t - at;
            const float thud = std::sin(TwoPi * 150 * s) * std::exp(-s / 0.018f);
            const float ring = std::sin(TwoPi * 1850 * s) + 0.6f * std::sin(TwoPi * 3270 * s);
            return gain * (thud + 0.5f * ring * std::exp(-s / 0.006f));
        };
        const float white = rng.NextSigned();
        const float clatter =
            metal.Process(white) * (std::exp(-t / 0.004f) + (t > SecondStrike ? std::exp((SecondStrike - t) / 0.005f) : 0));
        const float up = std::min(1.0f, t / 0.16f);
        gear += (120 + 300 * up) / Fs;
        const float motor = up * (std::sin(TwoPi * gear) * 0.18f + 0.25f * brushes.Process(white));
        const float fade = std::min(1.0f, (Seconds - t) / 0.07f) * std::min(1.0f, t / 0.0002f);
        out[i] = fade * (strike(0, 0.5f) + strike(SecondStrike, 0.7f) + clatter + 1.6f * motor);
    }
    Press(out);
    return out;
}

Audio::AudioBank::ClipSource Shot(std::string name, std::string_view group, std::vector<float> samples) {
    Audio::AudioBank::ClipSource clip{.Name = std::move(name), .Group = std::string(group), .Samples = std::move(samples)};
    clip.P[Audio::ClipParam::Rms] = static_cast<float>(Rms(clip.Samples));
    return clip;
}

}  // namespace

Library MakeShots() {
    Library library{.SampleRate = Fs};
    Rng rng(4096);
    for (int i = 0; i < 12; i++) {
        const PopShape bang = {.Drive = 1.6f,
                               .Seconds = rng.Range(0.45f, 0.6f),
                               .Wave = rng.Range(0.0008f, 0.0016f),
                               .Hz = rng.Range(80.0f, 140.0f),
                               .Ring = 0.045f,
                               .Noise = {Band{260, 2.6f, 0.05f}, {900, 2, 0.024f}, {3000, 1.2f, 0.008f}}};
        library.Clips.push_back(Shot("bang " + std::to_string(i + 1), "pop.bang", Pop(101 + i, bang)));
    }
    for (int i = 0; i < 16; i++) {
        const PopShape crack = {.Drive = 2.1f,
                                .Seconds = rng.Range(0.1f, 0.2f),
                                .Wave = 0.0004f,
                                .Hz = rng.Range(200.0f, 420.0f),
                                .Ring = 0.012f,
                                .Noise = {Band{700, 2.6f, 0.018f}, {2600, 2, 0.009f}, {}}};
        library.Clips.push_back(Shot("crack " + std::to_string(i + 1), "pop.crack", Pop(201 + i, crack)));
    }
    std::uint32_t seed = 300;
    for (const Crank& crank : {Crank{"starter.crank", 4.9f, 10, 400, 0.14f}, Crank{"starter.crank.v8", 11.4f, 24, 330, 0.1f},
                               Crank{"starter.crank.diesel", 9, 18, 300, 0.15f}, Crank{"starter.crank.bike", 8, 14, 480, 0.12f}})
        library.Clips.push_back(Shot(std::string(crank.Group.substr(8)), crank.Group, CrankLoop(++seed, crank)));
    library.Clips.push_back(Shot("engage", "starter.engage", Engage()));
    return library;
}

}  // namespace Torvane::SampleBanks
