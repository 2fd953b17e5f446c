// What the sound engine makes of single happenings: events of the simulation, changes of the engine's state, and the pops
// that follow a closed throttle.
#include "audio/EngineSoundEngine.h"

namespace Torvane::Audio {

using namespace AudioMath;
using Physics::EngineStateKind;
using Physics::ShiftDirection;

namespace {

/// A downshift pops at this share of the redline, with the throttle no further open than this.
constexpr float DownshiftPopRpm = 0.42f, DownshiftThrottle = 0.2f;
/// How long a downshift waits for its speed, and how long a later one belongs to it, in s.
constexpr float DownshiftArmed = 0.7f, DownshiftFollow = 0.6f;
/// Over a loud engine a bang needs this much more room.
constexpr float LoudDuckDb = -7;
constexpr int FollowUps = 3;

// Diesels and tractors burn nothing in the exhaust.
bool NoOverrunPops(const EngineAudioProfile& p) { return p.Diesel || p.Character.View().starts_with("tractor"); }

float BodyScale(const EngineAudioProfile& p) {
    float body = static_cast<float>(std::min(8.0, p.DisplacementL)) * 0.09f + 0.75f;
    if (p.ExhaustKind == "race" || p.ExhaustKind == "megaphone") body *= 1.15f;
    if (p.ExhaustKind == "chambered") body *= 0.85f;
    if (p.Family == EngineFamily::Bike4) body *= 0.8f;
    return Clamp(body, 0.7f, 1.45f);
}

// How freely the exhaust lets a pop out, 0..1.
float ExhaustOpenness(std::string_view kind) {
    if (kind == "straight" || kind == "race" || kind == "megaphone") return 0.75f;
    if (kind == "xpipe" || kind == "equal" || kind == "hpipe" || kind == "valved") return 0.55f;
    if (kind == "chambered" || kind == "resonated") return 0.2f;
    return 0.35f;
}

float PopTrainSeconds(const EngineAudioProfile& p, float liftRpm, float egtC, float pops) {
    const float charged = p.Turbo || p.Supercharged ? 1.4f : 1;
    const float air = charged * static_cast<float>(p.DisplacementL) * Clamp(p.RedlineRpm / 7000, 1, 2);
    const float bike = p.Family == EngineFamily::Bike4 ? 0.15f : 0;
    const float open = ExhaustOpenness(p.ExhaustKind) + 0.35f * Smoothstep(1.5f, 6, air) + bike;
    const float speed = Smoothstep(0.35f, 0.7f, liftRpm / std::max(1000.0f, p.RedlineRpm));
    const float heat = Smoothstep(450, 800, egtC);
    return (0.8f * Clamp01(open) + 1.05f) * (0.65f * speed + 0.35f) * (0.15f * heat + 0.85f) * (0.3f * pops / 0.88f + 0.7f);
}

float DownshiftTrainSeconds(const EngineAudioProfile& p, float rpmAfter, float egtC, float pops) {
    const float redline = std::max(1000.0f, p.RedlineRpm);
    const float speed = Smoothstep(DownshiftPopRpm, 0.8f, rpmAfter / redline);
    return PopTrainSeconds(p, 0.9f * redline, egtC, pops) * (0.45f * speed + 0.5f);
}

}  // namespace

void EngineSoundEngine::HandleEvent(const AudioEventData& event, int offset) {
    Accessories& acc = _voices->Acc;
    switch (event.Kind) {
        case AudioEventKind::Burst: HandleBurst(event, offset); break;
        case AudioEventKind::Blowoff: _voices->Ind.Blowoff(event.Value, event.Flag); break;
        case AudioEventKind::LimiterCut:
            _sawLimiterCutEvent = true;
            BeginLimiterCut(offset, event.SimTimeMs);
            break;
        case AudioEventKind::ShiftJolt:
            if (event.Direction == ShiftDirection::Up || event.Direction == ShiftDirection::Down) acc.ShiftClunk(false, 1);
            if (event.Direction == ShiftDirection::Neutral) acc.ShiftClunk(true, 0.6f);
            if (event.Direction == ShiftDirection::Engage) acc.ShiftClunk(true, 1);
            break;
        case AudioEventKind::Failure:
            _pops.Bang(1.3f, offset, BodyScale(_voices->Profile) * 1.2f, 0, 0);
            acc.Shudder(1);
            break;
        default: break;  // the frames tell the rest
    }
}

void EngineSoundEngine::HandleBurst(const AudioEventData& event, int offset) {
    const EngineAudioProfile& profile = _voices->Profile;
    const float pops = PopsSetting();
    const float taste = event.HasModel ? 0.45f * pops + 0.55f : 1.1f;
    const bool lift = event.HasModel && event.Intent == BurstIntent::Lift;
    if (event.HasModel) {
        if (pops <= 0 || event.Intent == BurstIntent::Upshift) return;
        const bool downshift = event.Intent == BurstIntent::Downshift;
        if (NoOverrunPops(profile) && (lift || downshift)) return;
        if (downshift) {
            ArmDownshift(event.Energy * taste * 1.06f, offset);
            return;
        }
    }
    if (lift && (_cur.ThrottleCommand > 0.05f || (_trainSpent && !_pops.TrainActive()))) return;

    const float energy = event.Energy * taste * (event.Intent == BurstIntent::Startup ? 0.8f : 1);
    const float body = BodyScale(profile) * (profile.Diesel ? 0.7f : 1);
    if (lift && profile.Family != EngineFamily::SingleCylinder) {
        if (_pops.TrainActive()) {
            _pops.TrainKick(offset);
            return;
        }
        _pops.StartTrain(energy, offset, PopTrainSeconds(profile, _liftRpm, _cur.ExhaustEgtC, pops), body);
        _trainSpent = true;
        _downshift.TrainAge = -1;
        return;
    }
    const bool loud = _combustion > 0.5f && _level > 0.048f;
    _pops.Bang(loud ? 1.35f * energy : energy, offset, body, FollowUps, loud ? LoudDuckDb : 0);
}

void EngineSoundEngine::ArmDownshift(float energy, int offset) {
    if (_downshift.TrainAge >= 0 && _downshift.TrainAge <= DownshiftFollow && _pops.TrainActive()) {
        if (_cur.ThrottleCommand <= DownshiftThrottle) _pops.TrainKick(offset);
    } else if (_downshift.ArmAge < 0) {
        _downshift.ArmAge = 0;
        _downshift.Offset = offset;
        _downshift.Energy = energy;
        _downshift.PeakRpm = _cur.Rpm;
    } else {
        _downshift.Energy = std::max(_downshift.Energy, energy);
    }
}

void EngineSoundEngine::UpdateDownshiftTrain(const Moment& now) {
    const EngineAudioProfile& profile = _voices->Profile;
    const float seconds = static_cast<float>(now.Samples) / static_cast<float>(SampleRate);
    Downshift& shift = _downshift;
    const auto trainSeconds = [&] { return DownshiftTrainSeconds(profile, shift.PeakRpm, _cur.ExhaustEgtC, now.Pops); };

    if (shift.TrainAge >= 0) {
        shift.TrainAge = _pops.TrainActive() ? shift.TrainAge + seconds : -1;
        if (shift.TrainAge >= 0 && shift.TrainAge <= DownshiftFollow && now.Rpm > shift.PeakRpm) {
            // The speed still rises: there is more to pop.
            shift.PeakRpm = now.Rpm;
            _pops.ExtendTrain(trainSeconds());
        }
    }
    if (shift.ArmAge < 0) return;
    shift.PeakRpm = std::max(shift.PeakRpm, now.Rpm);
    const bool ready = _cur.State == EngineStateKind::On && now.Pops > 0;
    if (ready && _cur.ThrottleCommand <= DownshiftThrottle && !_limiterCutActive && now.Rpm >= DownshiftPopRpm * now.Redline) {
        const int offset = shift.ArmAge == 0 ? shift.Offset : 0;
        if (profile.Family == EngineFamily::SingleCylinder) {
            _pops.Bang(shift.Energy, offset, BodyScale(profile), FollowUps, 0);
        } else {
            _pops.StartTrain(shift.Energy, offset, trainSeconds(), BodyScale(profile));
            shift.TrainAge = 0;
        }
        _trainSpent = true;
        shift.ArmAge = -1;
        return;
    }
    shift.ArmAge += seconds;
    if (!ready || shift.ArmAge > DownshiftArmed) shift.ArmAge = -1;
}

void EngineSoundEngine::OnStateChange(EngineStateKind from, EngineStateKind to) {
    if (to == EngineStateKind::Cranking) {
        _voices->Acc.StarterEngage();
        _voices->Grain.Reset();
        _crankTheta = 0;
        _crankSlot = 0;
        _lastRpm = 0;
        return;
    }
    if (from == EngineStateKind::Cranking) _voices->Acc.StarterRelease();
    if (to == EngineStateKind::Off) {
        _stopShudder = 0;
        _limiterCutActive = _sawLimiterCutEvent = false;
        _downshift = {};
    }
    if (to == EngineStateKind::Catching) _lastRpm = _cur.Rpm;
    if (to == EngineStateKind::Stopping) _stopShudder = 0.8f;
}

void EngineSoundEngine::BeginLimiterCut(int offset, double simMs) {
    const EngineAudioProfile& profile = _voices->Profile;
    const float pops = PopsSetting();
    _limiterCutSince = simMs;
    _limiterCutActive = true;
    Stats.LimiterCuts++;
    if (pops <= 0 || NoOverrunPops(profile) || _rng.Next() >= 0.6f * pops) return;
    _pops.Bang((0.4f * pops + 0.6f) * (0.45f * _rng.Next() + 0.45f), offset, BodyScale(profile) * 0.9f, 0, -5);
}

// The starter labours at every compression.
void EngineSoundEngine::CrankPulses(int n, float rpm) {
    const std::vector<FiringSlot>& firing = _voices->Profile.Firing;
    const float step = std::max(60.0f, rpm) * 6 / static_cast<float>(SampleRate);
    for (int i = 0; i < n; i++) {
        _crankTheta += step;
        if (_crankTheta >= EngineAudioProfile::CycleDeg) {
            _crankTheta -= EngineAudioProfile::CycleDeg;
            _crankSlot = 0;
        }
        for (; _crankSlot < firing.size() && _crankTheta >= firing[_crankSlot].Deg; _crankSlot++) _voices->Acc.OnFiring(i);
    }
}

void EngineSoundEngine::OnFiring(int sample) {
    _voices->Acc.OnFiring(sample);
    _pops.OnExhaustEvent(sample);
}

}  // namespace Torvane::Audio
