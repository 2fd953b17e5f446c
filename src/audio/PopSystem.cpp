#include "audio/PopSystem.h"

#include <algorithm>
#include <cmath>

#include "audio/AudioMath.h"

namespace Torvane::Audio {

using namespace AudioMath;

namespace {

constexpr float MinEnergy = 0.05f, MaxEnergy = 1.6f;
constexpr float BigEnergy = 0.6f;
/// Longest wait for an exhaust pulse, in s.
constexpr float BangWait = 0.025f, FollowUpWait = 0.04f;

}  // namespace

void PopSystem::SetBank(const AudioBank& bank) {
    const auto take = [&bank](std::string_view group) {
        Kind kind;
        for (const std::int32_t index : bank.Group(group)) {
            Clip clip{bank.Samples(bank.Clips[index])};
            for (const float x : clip.Samples) clip.Peak = std::max(clip.Peak, std::fabs(x));
            kind.Clips.push_back(clip);
        }
        return kind;
    };
    _bankRate = static_cast<float>(bank.SampleRate);
    _bangs = take("pop.bang");
    _cracks = take("pop.crack");
    if (_bangs.Clips.empty()) _bangs = _cracks;
    if (_cracks.Clips.empty()) _cracks = _bangs;
}

void PopSystem::Reset() {
    _voices = {};
    _pending = {};
    _train = {};
    _duckDb = _duckHold = 0;
}

void PopSystem::BeginBlock(int n) {
    _blockStart = _blockEnd;
    _blockEnd += n;
    for (Pending& pop : _pending)
        if (pop.Used && pop.Latest < _blockEnd) Fire(pop, static_cast<int>(std::max<std::int64_t>(0, pop.Latest - _blockStart)));
}

void PopSystem::OnExhaustEvent(int offset) {
    Pending* next = nullptr;
    for (Pending& pop : _pending)
        if (pop.Used && pop.Earliest <= _blockStart + offset && (!next || pop.Earliest < next->Earliest)) next = &pop;
    if (next) Fire(*next, offset);
}

void PopSystem::Bang(float energy, int offset, float body, int maxFollowUps, float extraDuckDb) {
    const float e = Clamp(energy, MinEnergy, MaxEnergy);
    Queue({.Earliest = TimeOf(offset), .Energy = e, .Body = body, .Short = extraDuckDb < 0, .MaxFollowUps = maxFollowUps},
          BangWait);
    if (extraDuckDb < 0) Duck(5.5f * std::min(1.0f, e) + 3.5f - extraDuckDb, 0.06f);
}

// With every place taken the weakest pop gives way.
void PopSystem::Queue(Pending pop, float maxWait) {
    pop.Used = true;
    pop.Latest = pop.Earliest + Samples(maxWait);
    auto place = std::find_if(_pending.begin(), _pending.end(), [](const Pending& other) { return !other.Used; });
    if (place == _pending.end()) {
        place = std::min_element(_pending.begin(), _pending.end(),
                                 [](const Pending& a, const Pending& b) { return a.Energy < b.Energy; });
        if (pop.Energy <= place->Energy) return;
    }
    *place = pop;
}

void PopSystem::Fire(Pending& pop, int offset) {
    pop.Used = false;
    const Pending fired = pop;  // its place may be taken by a follow-up
    Trigger(fired, offset);
    (fired.Bang ? _popsFired : _cracklesFired)++;
    if (fired.MaxFollowUps > 0 && fired.Energy > 0.25f) FollowUps(fired, offset);
}

void PopSystem::FollowUps(const Pending& pop, int offset) {
    const int count = pop.MaxFollowUps == 1
                          ? (_rng.Next() < 0.55f ? 1 : 0)
                          : std::min(pop.MaxFollowUps, 1 + _rng.Range(0, static_cast<std::int32_t>(1.6f * pop.Energy) + 1));
    Pending next = pop;
    next.MaxFollowUps = 0;
    next.Earliest = _blockStart + offset;
    float energy = pop.Energy;
    for (int i = 0; i < count; i++) {
        next.Earliest += Samples(_rng.Range(0.022f, 0.08f));
        energy *= _rng.Range(0.55f, 1.05f);
        next.Bang = energy > 0.3f;
        next.Energy = std::max(0.06f, energy);
        Queue(next, FollowUpWait);
    }
}

void PopSystem::Duck(float depthDb, float seconds) {
    _duckDb = std::min(_duckDb, -depthDb);
    _duckHold = std::max(_duckHold, seconds);
}

void PopSystem::Trigger(const Pending& pop, int offset) {
    const float e = pop.Energy;
    if (Kind& kind = pop.Bang ? _bangs : _cracks; !kind.Clips.empty()) {
        auto voice = std::find_if(_voices.begin(), _voices.end(), [](const Voice& v) { return !v.Active; });
        if (voice == _voices.end())
            voice =
                std::max_element(_voices.begin(), _voices.end(), [](const Voice& a, const Voice& b) { return a.Pos < b.Pos; });
        *voice = {.Active = true, .Delay = std::max(0, offset)};
        const float pan = _rng.Range(-0.3f, 0.3f);
        voice->PanL = std::sqrt((1 - pan) / 2);
        voice->PanR = std::sqrt((1 + pan) / 2);

        // Never the same clip twice in a row.
        const auto count = static_cast<std::int32_t>(kind.Clips.size());
        std::int32_t pick = _rng.Range(0, count);
        if (count > 1 && pick == kind.Last) pick = (pick + 1 + _rng.Range(0, count - 1)) % count;
        kind.Last = pick;
        const Clip& clip = kind.Clips[pick];
        voice->Samples = clip.Samples;
        voice->Inc = _bankRate / _fs * Clamp(1 - 0.12f * (pop.Body - 1), 0.95f, 1.05f) * _rng.Range(0.92f, 1.08f);
        voice->Gain = PopRef * Level.load(std::memory_order_relaxed) * OnsetGain *
                      std::pow(std::min(e, EnergyCap), EnergyExponent) * (pop.Bang ? 1 : 0.85f) / clip.Peak;
        if (pop.Short) {
            voice->FadeAt = _bankRate * _rng.Range(0.25f, 0.35f);
            voice->FadeLength = _bankRate * 0.08f;
        } else if (!pop.Bang && e < 0.2f) {
            voice->FadeAt = _bankRate * _rng.Range(0.05f, 0.09f);
            voice->FadeLength = _bankRate * 0.04f;
        }
    }
    if (pop.Bang)
        Duck(5.5f * std::min(1.0f, e) + 3.5f, 0.04f);
    else
        Duck(3 * e + 1.5f, 0.015f);
    if (DebugTriggerHook) DebugTriggerHook(TimeOf(offset), e, pop.Bang);
}

void PopSystem::StartTrain(float energy, int offset, float seconds, float body) {
    const float e = Clamp(energy, MinEnergy, MaxEnergy);
    _train = {.Active = true, .At = TimeOf(offset), .Seconds = std::max(0.3f, seconds), .Density = _train.Density, .Body = body};
    QueueTrainPop(_train.At, e, true, BangWait);
    if (_rng.Next() < 0.55f) {
        const float echo = e * _rng.Range(0.35f, 0.55f);
        QueueTrainPop(_train.At + Samples(_rng.Range(0.03f, 0.07f)), echo, echo > 0.3f, FollowUpWait);
    }
    _train.Next = _train.Last + Gap(0);
}

void PopSystem::QueueTrainPop(std::int64_t at, float energy, bool bang, float maxWait) {
    if (energy >= BigEnergy) _train.Big++;
    _train.Last = at;
    Queue({.Earliest = at, .Energy = std::max(0.06f, energy), .Body = _train.Body, .Bang = bang, .Train = true}, maxWait);
}

// The time to the next cluster of pops: longer towards the end, shorter in a dense train.
std::int64_t PopSystem::Gap(float progress) {
    float gap = _rng.Range(0.3f, 2.0f) * (0.1f + 0.4f * std::pow(progress, 1.4f));
    if (_rng.Next() < 0.25f) gap += (progress + 0.5f) * _rng.Range(0.08f, 0.2f);
    return Samples(gap / std::max(0.4f, _train.Density * (0.55f + 0.45f * _train.Physics)));
}

float PopSystem::Progress(std::int64_t at) const { return static_cast<float>(at - _train.At) / _fs / _train.Seconds; }

void PopSystem::UpdateTrain(float physics, float density) {
    _train.Physics = Clamp01(physics);
    _train.Density = std::max(0.3f, density);
    if (_train.Physics < 0.03f) {
        EndTrain();
        return;
    }
    const std::int64_t end = _train.At + Samples(_train.Seconds);
    while (_train.Next < _blockEnd) {
        if (_train.Next >= end) {
            EndTrain();
            return;
        }
        const float progress = Progress(_train.Next);
        Cluster(_train.Next, progress, false);
        std::int64_t next = _train.Last + Gap(progress);
        if (!_train.Final && next >= end && Progress(_train.Last) < 0.8f) {
            // A train does not trail off long before its time.
            next = std::max(_train.Last + Samples(0.12f), _train.At + Samples(_train.Seconds * _rng.Range(0.86f, 0.97f)));
            _train.Final = true;
        }
        _train.Next = std::min(next, end);
    }
}

void PopSystem::Cluster(std::int64_t at, float progress, bool kicked) {
    const float fading = std::pow(1 - std::min(1.0f, progress), 1.4f);
    const float more = (0.7f + 0.3f * _train.Physics) * fading;
    int count = 1;
    if (_rng.Next() < 0.6f * more) count++;
    if (_rng.Next() < 0.25f * more) count++;
    const float bigChance = (kicked ? 0.5f : 0.3f) * (at - _train.Last < Samples(0.15f) ? 0.5f : 1.5f);
    for (int i = 0; i < count; i++) {
        float energy = (0.12f + 0.4f * _train.Physics * fading) * _rng.Range(0.75f, 1.15f) * (i > 0 ? 0.8f : 1);
        if (i == 0 && progress >= 0.12f && progress < 0.5f && _train.Big <= 2 &&
            _rng.Next() < bigChance * (0.5f + 0.5f * _train.Physics))
            energy = 0.62f + 0.3f * _train.Physics * _rng.Range(0.2f, 1.0f);
        QueueTrainPop(at, energy, energy >= 0.22f, FollowUpWait);
        at += Samples(_rng.Range(0.025f, 0.065f));
    }
}

void PopSystem::ExtendTrain(float seconds) {
    if (!_train.Active || seconds <= _train.Seconds) return;
    _train.Seconds = seconds;
    _train.Final = false;
}

void PopSystem::TrainKick(int offset) {
    if (!_train.Active) return;
    const std::int64_t at = TimeOf(offset);
    const float progress = Progress(at);
    if (progress >= 1 || at - _train.Last < Samples(0.07f + 0.18f * progress)) return;
    Cluster(at, progress, true);
    _train.Next = _train.Last + Gap(progress);
}

void PopSystem::EndTrain() {
    _train.Active = false;
    for (Pending& pop : _pending)
        if (pop.Train) pop.Used = false;
}

void PopSystem::Render(Block& left, Block& right, int n) {
    const float seconds = static_cast<float>(n) / _fs;
    if (_duckHold > 0)
        _duckHold -= seconds;
    else
        _duckDb *= std::exp(-seconds / 0.11f);
    if (_duckDb > -0.01f) _duckDb = 0;
    for (Voice& voice : _voices)
        if (voice.Active) Sound(voice, left, right, n);
}

void PopSystem::Sound(Voice& v, Block& left, Block& right, int n) {
    const int start = std::min(n, v.Delay);
    v.Delay -= start;
    for (int i = start; i < n; i++) {
        float x = ReadClip(v.Samples.data(), std::ssize(v.Samples), v.Pos) * v.Gain;
        const double fade = v.Pos > v.FadeAt ? 1 - (v.Pos - v.FadeAt) / v.FadeLength : 1;
        if (v.Pos >= static_cast<double>(v.Samples.size()) || fade <= 0) {
            v.Active = false;
            return;
        }
        x *= static_cast<float>(fade * fade);
        left[i] += x * v.PanL;
        right[i] += x * v.PanR;
        v.Pos += v.Inc;
    }
}

}  // namespace Torvane::Audio
