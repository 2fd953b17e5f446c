#include "audio/GrainEngine.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "audio/AudioMath.h"

namespace Torvane::Audio {

namespace {

/// A grain is read at most so much slower than its clip; beyond it fades out before its neighbours.
constexpr float MaxStretch = 1.6f;

constexpr int HannSteps = 256;

std::array<float, HannSteps + 1> MakeHann() {
    std::array<float, HannSteps + 1> table;
    for (int k = 0; k <= HannSteps; k++) {
        const double s = std::sin(k * std::numbers::pi / (2 * HannSteps));
        table[k] = static_cast<float>(s * s);
    }
    return table;
}

const std::array<float, HannSteps + 1> HannTable = MakeHann();

float Rise(double x) {
    if (!(x > 0)) return 0;
    if (x >= 1) return 1;
    const auto at = static_cast<float>(x * HannSteps);
    const int k = static_cast<int>(at);
    if (k >= HannSteps) return 1;
    return AudioMath::Lerp(HannTable[k], HannTable[k + 1], at - static_cast<float>(k));
}

}  // namespace

GrainEngine::GrainEngine(float sampleRate, const CycleSet& source, const EngineAudioProfile& profile, const CycleSet* donor)
    : _fs(sampleRate), _source(source), _donor(donor), _profile(profile) {
    SlotEnergy.fill(1);
    Reset();
}

void GrainEngine::Reset() {
    _grains = {};
    _streams = {};
    _activeGrains = 0;
    _theta = 0;
    _cycle = 0;
    _nextSlot = 0;
    _nextCross = _profile.Firing[0].Deg;
}

double GrainEngine::SlotAngle(std::int64_t cycle, std::size_t slot) const {
    const auto count = _profile.Firing.size();
    return static_cast<double>(cycle + static_cast<std::int64_t>(slot / count)) * EngineAudioProfile::CycleDeg +
           _profile.Firing[slot % count].Deg;
}

void GrainEngine::WeighStreams() {
    const float load = Combustion ? AudioMath::Clamp01(Load) : 0;
    const std::array<float, CycleSet::LoadClasses> classes = {std::sqrt(AudioMath::Clamp01(1 - 2 * load)),
                                                              std::sqrt(1 - std::fabs(2 * load - 1)),
                                                              std::sqrt(AudioMath::Clamp01(2 * load - 1))};
    const float full = std::max(_profile.DonorFromRpm + 1, _profile.DonorFullRpm);
    const float donor = _donor ? AudioMath::Smoothstep(_profile.DonorFromRpm, full, Rpm) : 0;
    for (std::size_t i = 0; i < classes.size(); i++) {
        _streams[i].Weight = classes[i] * std::sqrt(1 - donor);
        _streams[i + classes.size()].Weight = classes[i] * std::sqrt(donor);
    }
}

void GrainEngine::Render(std::array<Block, Buses>& buses, int n, float rpmStart) {
    WeighStreams();
    const double from = static_cast<double>(rpmStart) * 6 / _fs, to = static_cast<double>(Rpm) * 6 / _fs;
    std::array<double, SubBlock> theta;
    int begin = 0;
    for (int i = 0; i < n; i++) {
        const double step = from + (to - from) * (i + 0.5) / n;
        if (!(step > 1e-9)) {
            SoundGrains(buses, theta.data(), begin, i);
            for (Grain& grain : _grains) grain.Active = false;
            _activeGrains = 0;
            return;
        }
        _theta += step;
        theta[i] = _theta;
        if (_theta >= _nextCross) {
            SoundGrains(buses, theta.data(), begin, i);
            begin = i;
        }
        while (_theta >= _nextCross) {
            // The grain of the next firing starts at this one.
            const Span span = {SlotAngle(_cycle, _nextSlot), SlotAngle(_cycle, _nextSlot + 1), SlotAngle(_cycle, _nextSlot + 2),
                               step};
            _nextCross = span.ThC;
            if (++_nextSlot == _profile.Firing.size()) {
                _nextSlot = 0;
                _cycle++;
            }
            ScheduleFiring(span);
            if (OnFiring) OnFiring(i);
        }
    }
    SoundGrains(buses, theta.data(), begin, n);
}

void GrainEngine::SoundGrains(std::array<Block, Buses>& buses, const double* theta, int begin, int end) {
    if (begin == end) return;
    _activeGrains = 0;
    for (Grain& grain : _grains) {
        if (!grain.Active) continue;
        Grain g = grain;
        Block& bus = buses[g.Bus];
        for (int i = begin; i < end; i++) {
            const double at = theta[i];
            if (at >= g.ThB) {
                g.Active = false;
                break;
            }
            float level = at < g.ThC ? Rise((at - g.ThA) * g.PerRise) : Rise((g.ThB - at) * g.PerFall);
            if (g.EdgeTaper) level *= Rise((g.Pos - g.EdgeLo) * g.PerEdge) * Rise((g.EdgeHi - g.Pos) * g.PerEdge);
            if (g.Pos >= g.First && g.Pos < g.End) {
                const auto k = static_cast<std::ptrdiff_t>(g.Pos);
                bus[i] += AudioMath::Hermite(g.Data, k, static_cast<float>(g.Pos - static_cast<double>(k))) * level * g.Gain;
            }
            g.Pos += g.Inc;
        }
        grain.Pos = g.Pos;
        grain.Active = g.Active;
        _activeGrains += g.Active;
    }
}

GrainEngine::Grain& GrainEngine::FreeGrain() {
    const auto free = std::find_if(_grains.begin(), _grains.end(), [](const Grain& grain) { return !grain.Active; });
    if (free != _grains.end()) return *free;
    return *std::min_element(_grains.begin(), _grains.end(), [](const Grain& a, const Grain& b) { return a.ThB < b.ThB; });
}

std::int32_t GrainEngine::NextMark(Stream& stream, const CycleSet& library, LoadClass load, float rpm, bool sequence) {
    std::int32_t mark;
    if (sequence) {
        mark = static_cast<std::int32_t>(_nextSlot) + 1;
        if (_nextSlot == 0 || stream.Cycle < 0) stream.Cycle = library.Pick(load, rpm, _rng, stream.Cycle, 6);
    } else {
        // A cycle plays on as long as it is about as near to the speed as any.
        const bool plays = stream.Cycle >= 0 && stream.NextFiring <= library.FiringsPerCycle &&
                           std::fabs(std::log(library.Cycles[stream.Cycle].Rpm / std::max(1.0f, rpm))) <
                               std::max(0.12f, library.NearestLogDistance(load, rpm) + 0.06f);
        mark = stream.NextFiring;
        if (!plays) {
            stream.Cycle = library.Pick(load, rpm, _rng, stream.Cycle, 10);
            mark = 1 + _rng.Range(0, library.FiringsPerCycle);
        }
    }
    stream.NextFiring = mark + 1;
    return mark;
}

// _nextSlot is already the firing that the grain is centred on.
void GrainEngine::ScheduleFiring(const Span& span) {
    const FiringSlot& slot = _profile.Firing[_nextSlot];
    const float energy = _nextSlot < SlotEnergy.size() ? SlotEnergy[_nextSlot] : 1;
    const auto rpm = static_cast<float>(_fs * span.Step / 6);
    const float firingsPerMinute = static_cast<float>(_profile.FiringsPerCycle()) * rpm / 2;
    const double toFiring = (span.ThC - span.ThA) / span.Step;  // samples
    const double interval = (toFiring + (span.ThB - span.ThC) / span.Step) / 2;

    for (std::size_t i = 0; i < _streams.size(); i++) {
        Stream& stream = _streams[i];
        const bool secondary = i >= CycleSet::LoadClasses;
        if (stream.Weight < 0.001f) {
            stream.Cycle = -1;
            continue;
        }
        const CycleSet& library = secondary ? *_donor : _source;
        const auto load = static_cast<LoadClass>(i % CycleSet::LoadClasses);
        const bool sequence = !secondary && _profile.SequenceCycles && library.FiringsPerCycle == _profile.FiringsPerCycle();
        const float libraryRpm = sequence ? rpm : 2 * firingsPerMinute / static_cast<float>(library.FiringsPerCycle);
        const std::int32_t mark = NextMark(stream, library, load, libraryRpm, sequence);
        const CycleSet::Cycle& cycle = library.Cycles[stream.Cycle];
        const double before = cycle.Marks[mark - 1], at = cycle.Marks[mark], after = cycle.Marks[mark + 1];

        const double base = library.SampleRate / _fs;
        const double ratio = interval / std::max(1.0, (after - before) / 2 / base);
        Grain grain;
        grain.Active = true;
        grain.Bus = slot.Bank & (Buses - 1);
        grain.Data = library.Data;
        grain.First = cycle.First + 1;
        grain.End = cycle.End - 2;
        grain.Inc = ratio >= 1 ? base / std::min<double>(ratio, MaxStretch) : base * std::pow(ratio, -_profile.ResampleShare);
        grain.EdgeTaper = ratio > MaxStretch * 1.02;
        if (grain.EdgeTaper) {
            grain.EdgeLo = before;
            grain.EdgeHi = after;
            grain.PerEdge = 1 / std::max(1.0, 0.3 * std::min(at - before, after - at));
        }
        grain.ThA = span.ThA;
        grain.ThC = span.ThC;
        grain.ThB = span.ThB;
        grain.PerRise = 1 / (span.ThC - span.ThA);
        grain.PerFall = 1 / (span.ThB - span.ThC);
        const float late = _rng.Gauss() * _profile.Jitter;
        const float louder = AudioMath::DbToGain(_rng.Gauss() * _profile.AmpJitterDb * 0.5f);
        grain.Gain = energy * LevelGain * slot.Gain * stream.Weight * cycle.Norm * louder;
        if (!sequence) grain.Gain *= cycle.FiringNorm[mark - 1];
        grain.Pos = at - toFiring * grain.Inc - grain.Inc * interval * late - slot.DelayMs * 0.001 * library.SampleRate;
        FreeGrain() = grain;
    }
}

}  // namespace Torvane::Audio
