#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "audio/EngineSoundEngine.h"
#include "audio/SimulatedDrive.h"

namespace Torvane::Listening {

struct Sound {
    int Rate = 48000;  ///< Hz
    std::vector<float> L, R;

    std::vector<float> Mono() const;
    double Seconds() const { return static_cast<double>(L.size()) / Rate; }
};

/// The engine's speed from a sample on.
struct SpeedPoint {
    std::int64_t Sample;
    float Rpm;
};

/// Plays a catalogue engine through a run and keeps what is heard.
class Recording {
public:
    static constexpr int Rate = 48000;

    /// banks is the folder with the sample banks.
    Recording(const std::string& banks, const Physics::JsonValue& config, const Physics::JsonValue& controls);

    /// One word of a run, "idle:3": see Words.
    void Play(std::string_view word);
    static constexpr std::string_view Words =
        "start, idle:S, blip, half:S, full:S, lift:S, stop, gear:N, and held by a brake brake:RPM:LOAD%:S, pull:LOAD%:S";

    Audio::EngineSoundEngine& Engine() { return _engine; }
    const Sound& Heard() const { return _sound; }
    const std::vector<SpeedPoint>& Speeds() const { return _speeds; }
    double FiringsPerTurn() const { return _engine.CurrentProfile()->FiringsPerCycle() / 2.0; }

private:
    void Run(double seconds);
    void Hold(double fromRpm, double toRpm, double load, double seconds);

    Audio::EngineSoundEngine _engine{Rate};
    std::unique_ptr<Audio::SimulatedDrive> _drive;
    Sound _sound;
    std::vector<SpeedPoint> _speeds;
};

}  // namespace Torvane::Listening
