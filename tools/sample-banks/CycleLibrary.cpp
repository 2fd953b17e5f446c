#include "sample-banks/CycleLibrary.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <stdexcept>
#include <string>

#include "audio/Filters.h"
#include "audio/Rng.h"
#include "base/Angles.h"

namespace Torvane::SampleBanks {

using Audio::Biquad;
using Audio::Rng;
using Wave = std::vector<double>;

namespace {

/// Header, middle pipe and tail pipe, m.
struct Pipes {
    double Header, Middle, Tail;
};

/// An engine as far as its exhaust is heard.
struct Engine {
    std::string_view Name;
    int Fs;                        // of its clips, Hz
    double LowestRpm, HighestRpm;  // of its cycles
    std::vector<int> Exhaust;      // of each firing in its order
    std::vector<double> Gain;      // of each firing
    std::vector<double> HeaderMs;  // how much later each firing comes out
    std::vector<Pipes> Exhausts;
    std::vector<double> Mic, MicMs;  // level and delay of each exhaust at the ear
    double ValveFlow;                // what a valve lets through, 1/s
    double Compression;
    double ValveOpens, ValveOpenFor;  // degrees before the lower dead centre, and for how many
    double SteepenM;                  // way on which strong waves steepen, m
    double MiddleEcho;
    double RadiatesHz;  // above it the open end sends out everything

    int Firings() const { return static_cast<int>(Exhaust.size()); }
};

const std::array<Engine, 4> Engines = {
    Engine{.Name = "v8",
           .Fs = 48000,
           .LowestRpm = 460,
           .HighestRpm = 8000,
           .Exhaust = {0, 1, 1, 0, 1, 0, 0, 1},
           .Gain = {1, 1, 0.7, 1.12, 1, 1, 0.68, 1.1},
           .HeaderMs = {0, 0.35, 0.7, 0.1, 0.5, 0.2, 0.65, 0.3},
           .Exhausts = {{0.55, 1.75, 0.62}, {0.58, 2, 0.7}},
           .Mic = {1, 0.45},
           .MicMs = {0, 2.6},
           .ValveFlow = 480,
           .Compression = 10.5,
           .ValveOpens = 55,
           .ValveOpenFor = 250,
           .SteepenM = 1,
           .MiddleEcho = 0.28,
           .RadiatesHz = 700},
    Engine{.Name = "v10",
           .Fs = 48000,
           .LowestRpm = 380,
           .HighestRpm = 8500,
           .Exhaust = {0, 1, 0, 1, 0, 1, 0, 1, 0, 1},
           .Gain = {1, 0.95, 1.02, 0.96, 0.99, 0.94, 1.01, 0.97, 1, 0.94},
           .HeaderMs = {0, 0.06, 0.1, 0.03, 0.07, 0, 0.09, 0.04, 0.05, 0.02},
           .Exhausts = {{0.42, 1.35, 0.5}, {0.42, 1.38, 0.5}},
           .Mic = {1, 0.85},
           .MicMs = {0, 0},
           .ValveFlow = 500,
           .Compression = 12,
           .ValveOpens = 60,
           .ValveOpenFor = 260,
           .SteepenM = 1,
           .MiddleEcho = 0.28,
           .RadiatesHz = 1000},
    Engine{.Name = "i4",
           .Fs = 48000,
           .LowestRpm = 430,
           .HighestRpm = 7000,
           .Exhaust = {0, 0, 0, 0},
           .Gain = {1, 0.95, 0.93, 1.02},
           .HeaderMs = {0, 0.12, 0.16, 0.04},
           .Exhausts = {{0.48, 1.6, 0.55}},
           .Mic = {1},
           .MicMs = {0},
           .ValveFlow = 520,
           .Compression = 11,
           .ValveOpens = 55,
           .ValveOpenFor = 250,
           .SteepenM = 0.8,
           .MiddleEcho = 0.28,
           .RadiatesHz = 1000},
    // Nothing above 10 kHz is in it, and slow cycles are long.
    Engine{.Name = "diesel",
           .Fs = 24000,
           .LowestRpm = 90,
           .HighestRpm = 3200,
           .Exhaust = {0, 1, 0, 1, 0, 1, 0, 1},
           .Gain = {1, 0.96, 1.03, 0.95, 1.04, 0.98, 1.01, 0.97},
           .HeaderMs = {0, 0.05, 0.1, 0.02, 0.07, 0, 0.09, 0.04},
           .Exhausts = {{0.35, 2.2, 0.8}, {0.35, 2.3, 0.8}},
           .Mic = {1, 0.95},
           .MicMs = {0, 0},
           .ValveFlow = 420,
           .Compression = 17,
           .ValveOpens = 50,
           .ValveOpenFor = 240,
           .SteepenM = 0.6,
           .MiddleEcho = 0.45,
           .RadiatesHz = 350},
};

/// What differs between idle and full load is the gas, not a filter.
struct LoadState {
    float Load;
    double SlowBar, FastBar;          // pressure in the cylinder as the valve opens, to 1200 and from 5200 rpm
    double SlowScatter, FastScatter;  // of that pressure
    double TimeScatter;               // of the firing, against the interval
    double Hiss, Jet;
    double SlowMufflerHz, FastMufflerHz;  // what the muffler lets through; fast gas opens it

    static double At(double slow, double fast, double rpm) {
        return slow + std::clamp((rpm - 1200) / 4000, 0.0, 1.0) * (fast - slow);
    }
};

constexpr std::array<LoadState, 3> Petrol = {LoadState{0.1f, 1.9, 1.3, 0.12, 0.08, 0.01, 0.18, 0.08, 900, 900},
                                             LoadState{0.5f, 3, 3, 0.05, 0.05, 0.005, 0.18, 0.08, 1500, 2000},
                                             LoadState{1, 5.2, 5.2, 0.025, 0.025, 0.003, 0.18, 0.08, 1900, 3000}};
constexpr std::array<LoadState, 3> Diesel = {LoadState{0.1f, 1.7, 1.7, 0.07, 0.07, 0.008, 0.1, 0.05, 700, 700},
                                             LoadState{0.5f, 3, 3, 0.04, 0.04, 0.005, 0.1, 0.05, 1000, 1000},
                                             LoadState{1, 5, 5, 0.02, 0.02, 0.003, 0.1, 0.05, 1400, 1400}};

/// Speed of sound on the way out, m/s.
constexpr double HotMs = 620, WarmMs = 560, CoolMs = 500;

double Pole(double hz, double fs) { return 1 - std::exp(-Tau * hz / fs); }

// The crest of a strong wave travels faster: each sample comes so much earlier a bar, but never before the one ahead of it.
Wave Steepen(const Wave& x, double perBar) {
    Wave y(x.size());
    double lastAt = -1, last = 0;
    for (std::size_t i = 0; i < x.size(); i++) {
        const double at = std::max(static_cast<double>(i) - perBar * x[i], lastAt + 0.1);
        for (auto j = static_cast<std::size_t>(std::max(0.0, std::ceil(lastAt))); j < at && j < y.size(); j++)
            y[j] = last + (x[i] - last) * (static_cast<double>(j) - lastAt) / (at - lastAt);
        lastAt = at;
        last = x[i];
    }
    return y;
}

// What one cylinder sends into its header while its valve is open, in bar.
Wave Blowdown(const Engine& e, double rpm, double pressure) {
    const double step = 6 * rpm / e.Fs;  // degrees
    const double flow = std::max(e.ValveFlow, 0.085 * rpm);
    const auto volume = [&e](double degrees) {
        return 1 / (e.Compression - 1) + (1 - std::cos(degrees * std::numbers::pi / 180)) / 2;
    };
    Wave wave(static_cast<std::size_t>(e.ValveOpenFor / step));
    const auto n = static_cast<double>(wave.size());
    double p = pressure;
    for (std::size_t i = 0; i < wave.size(); i++) {
        const double at = 180 - e.ValveOpens + static_cast<double>(i) * step;
        const double v = volume(at + step);
        p *= std::pow(volume(at) / v, 1.33);
        const double lift = std::min(0.85, 1.15 * std::pow(std::sin(std::numbers::pi * (static_cast<double>(i) + 0.5) / n), 0.8));
        const double ratio = std::min(p, 1 / p);
        const double choke = ratio < 0.54 ? 1 : std::sqrt(std::max(0.0, 1 - std::pow((ratio - 0.54) / 0.46, 2)));
        double mass = flow / e.Fs * lift * choke * (p > 1 ? p : -1);
        // No further than to the pressure outside.
        if ((p - 1) * (p - 1 - 1.33 * mass / v) < 0) mass = (p - 1) * v / 1.33;
        p -= 1.33 * mass / v;
        wave[i] = 0.001 * e.Fs * mass * std::sqrt(e.ValveFlow / flow);
    }
    return Steepen(wave, e.SteepenM * 0.86 * e.Fs / 580);
}

// A pipe sends a share of the wave back, losing what lies above hz; a strong steady flow weakens the echo.
void Pipe(Wave& x, double seconds, double share, double hz, double fs) {
    const auto delay = static_cast<std::size_t>(std::lround(seconds * fs));
    const double a = Pole(hz, fs), slow = Pole(10, fs);
    double echo = 0, mean = 0;
    for (std::size_t i = delay; i < x.size(); i++) {
        echo += a * (x[i - delay] - echo);
        mean += slow * (x[i] - mean);
        x[i] += share * echo / (1 + 5 * std::max(0.0, mean));
    }
}

/// Where a cycle lies in the run: its speed, its firing interval and the firing before it, in samples.
struct Cut {
    double Rpm, Interval, At;
};

double Noise(Rng& rng) { return std::sqrt(3.0) * rng.NextSigned(); }

// From the header to the air around the tail pipe.
void Radiate(const Engine& e, const LoadState& load, const std::vector<Cut>& cuts, std::size_t exhaust, Wave& x, Wave& out,
             Rng& rng) {
    const double fs = e.Fs;
    const double p900 = Pole(900, fs), p150 = Pole(150, fs);
    double n1 = 0, n2 = 0;
    for (double& sample : x) {
        n1 += p900 * (Noise(rng) - n1);
        n2 += p150 * (n1 - n2);
        sample *= 0.5 * (1 + load.Hiss * (n1 - n2));
    }
    const Pipes& pipes = e.Exhausts[exhaust];
    Pipe(x, 2 * pipes.Header / HotMs, -0.2, 5000, fs);
    Pipe(x, 2 * pipes.Middle / WarmMs, -e.MiddleEcho, 1500, fs);
    Biquad low, high, jet;
    jet.SetHighpass(e.Fs, 500, 0.5f);
    std::size_t next = 0;
    for (std::size_t i = 0; i < x.size(); i++) {
        if (next < cuts.size() && (i == 0 || static_cast<double>(i) >= cuts[next].At)) {
            const auto hz = static_cast<float>(LoadState::At(load.SlowMufflerHz, load.FastMufflerHz, cuts[next].Rpm));
            low.SetLowpass(e.Fs, hz, 0.6f);
            high.SetLowpass(e.Fs, 4 * hz, 0.6f);
            next++;
        }
        const auto in = static_cast<float>(x[i]);
        x[i] = 0.7 * low.Process(in) + 0.3 * high.Process(in);
    }
    Pipe(x, 2 * pipes.Tail / CoolMs, 0.2, 2500, fs);

    const double leak = std::exp(-Tau * e.RadiatesHz / fs), pj = Pole(2500, fs), pe = Pole(400, fs);
    const auto late = static_cast<std::size_t>(std::lround(e.MicMs[exhaust] * 0.001 * fs));
    double sent = 0, last = 0, speed = 0, j1 = 0, j2 = 0;
    for (std::size_t i = 0; i + late < x.size(); i++) {
        sent = x[i] - last + leak * sent;
        last = x[i];
        speed += pe * (std::fabs(x[i]) - speed);
        j1 += pj * (Noise(rng) - j1);
        j2 += pj * (j1 - j2);
        out[i + late] += e.Mic[exhaust] * (sent + load.Jet * speed * jet.Process(static_cast<float>(j2)));
    }
}

// One run through all speeds: two cycles at each, of which the second is kept.
Wave Run(const Engine& e, const LoadState& load, const std::vector<double>& speeds, std::uint32_t seed, std::vector<Cut>& cuts) {
    const int firings = e.Firings();
    double length = 4000;
    for (const double rpm : speeds) length += 240.0 * e.Fs / rpm;
    length += 240.0 * e.Fs / speeds.back();
    const auto samples = static_cast<std::size_t>(length);

    Rng rng(seed);
    std::vector<Wave> headers(e.Exhausts.size(), Wave(samples));
    double t = 0;
    // The last speed goes on, so that its cycle does not end in silence.
    for (std::size_t s = 0; s <= speeds.size(); s++) {
        const double rpm = speeds[std::min(s, speeds.size() - 1)];
        const double interval = 120.0 * e.Fs / (rpm * firings);
        const double pressure = LoadState::At(load.SlowBar, load.FastBar, rpm);
        const double scatter = LoadState::At(load.SlowScatter, load.FastScatter, rpm);
        const Wave usual = Blowdown(e, rpm, pressure), strong = Blowdown(e, rpm, 1.15 * pressure);
        for (int k = 0; k < 2 * firings; k++) {
            const int slot = k % firings;
            const double strength = scatter / 0.15 * rng.Gauss();
            const double at = t + k * interval + load.TimeScatter * interval * rng.Gauss() + e.HeaderMs[slot] * 0.001 * e.Fs;
            const auto first = static_cast<std::ptrdiff_t>(std::ceil(at));
            Wave& header = headers[e.Exhaust[slot]];
            for (std::ptrdiff_t i = std::max<std::ptrdiff_t>(0, -first); i < std::ssize(usual); i++)
                header[first + i] += e.Gain[slot] * (usual[i] + strength * (strong[i] - usual[i]));
        }
        if (s < speeds.size()) cuts.push_back({rpm, interval, t + (firings - 1) * interval});
        t += 2 * firings * interval;
    }
    Wave out(samples);
    for (std::size_t exhaust = 0; exhaust < headers.size(); exhaust++)
        Radiate(e, load, cuts, exhaust, headers[exhaust], out, rng);
    return out;
}

Audio::AudioBank::ClipSource CutCycle(const Engine& e, const LoadState& load, const Wave& run, const Cut& cut) {
    const int firings = e.Firings();
    const double interval = cut.Interval;
    const long margin = std::lround(0.5 * interval + 0.0025 * e.Fs);
    const long length = std::lround((firings + 1) * interval) + 2 * margin;
    const long from = std::lround(cut.At + 0.0003 * e.Fs) - margin;  // the front of each pulse lies at its mark
    Wave x(length);
    for (long i = 0; i < length; i++)
        if (from + i >= 0 && from + i < std::ssize(run)) x[i] = run[from + i];

    Audio::AudioBank::ClipSource clip;
    for (int j = 0; j < firings + 2; j++) clip.Markers.push_back(static_cast<std::int32_t>(margin + std::lround(j * interval)));
    const auto begin = x.begin() + clip.Markers[1], end = x.begin() + clip.Markers[firings + 1];
    const auto count = static_cast<double>(end - begin);
    const auto centre = [&] {
        double sum = 0;
        for (auto i = begin; i != end; ++i) sum += *i;
        for (double& sample : x) sample -= sum / count;
    };
    const auto rms = [&] {
        double sum = 0;
        for (auto i = begin; i != end; ++i) sum += *i * *i;
        return std::sqrt(sum / count);
    };
    centre();
    // Slow firings are short thumps between silences and need more room.
    const double soft = 2.2 * rms() / std::sqrt(std::min(1.0, 0.04 * e.Fs / interval));
    for (double& sample : x) sample = std::tanh(sample / soft);
    centre();
    constexpr int Fade = 16;
    for (int i = 0; i < Fade; i++) {
        x[i] *= static_cast<double>(i) / Fade;
        x[length - 1 - i] *= static_cast<double>(i) / Fade;
    }

    clip.Group = std::string(e.Name) + ".cycle";
    clip.Name = std::string(e.Name) + " " + std::to_string(std::lround(cut.Rpm)) + " " + std::to_string(load.Load).substr(0, 3);
    clip.Samples.assign(x.begin(), x.end());
    clip.P[Audio::ClipParam::Rpm] = static_cast<float>(cut.Rpm);
    clip.P[Audio::ClipParam::Load] = load.Load;
    clip.P[Audio::ClipParam::Rms] = clip.P[Audio::ClipParam::Energy] = static_cast<float>(rms());
    clip.P[Audio::ClipParam::Firings] = static_cast<float>(firings);
    clip.P[Audio::ClipParam::Periodicity] = 1;
    return clip;
}

}  // namespace

Library MakeCycles(std::string_view name) {
    const auto found = std::find_if(Engines.begin(), Engines.end(), [&](const Engine& e) { return e.Name == name; });
    if (found == Engines.end()) throw std::invalid_argument("no such engine: " + std::string(name));
    const Engine& e = *found;

    std::vector<double> speeds;
    for (double rpm = e.LowestRpm; rpm <= e.HighestRpm; rpm *= rpm < 450 && name == "diesel" ? 1.08 : rpm < 1000 ? 1.03 : 1.02)
        speeds.push_back(rpm);

    Library library{.SampleRate = e.Fs};
    std::uint32_t seed = static_cast<std::uint32_t>(name.size());
    for (const LoadState& load : name == "diesel" ? Diesel : Petrol) {
        seed += 1000;
        std::vector<Cut> cuts;
        const Wave run = Run(e, load, speeds, seed, cuts);
        for (const Cut& cut : cuts) library.Clips.push_back(CutCycle(e, load, run, cut));
    }
    return library;
}

}  // namespace Torvane::SampleBanks
