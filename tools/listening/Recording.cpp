#include "listening/Recording.h"

#include <array>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace Torvane::Listening {

using Physics::JsonValue;

namespace {

constexpr int BlockSize = 512;

// The driver shifts.
JsonValue WithManualGearbox(const JsonValue& config) {
    const JsonValue own = config.DeepClone();
    const JsonValue gearbox = JsonValue::NewObject();
    gearbox.Set("mode", "manual");
    own.Set("automaticTransmission", gearbox);
    return own;
}

// Between colons: the word and its numbers.
std::pair<std::string, std::vector<double>> Split(std::string_view text) {
    std::vector<std::string> parts(1);
    for (const char c : text) {
        if (c == ':')
            parts.emplace_back();
        else
            parts.back() += c;
    }
    std::vector<double> numbers;
    for (std::size_t i = 1; i < parts.size(); i++) numbers.push_back(std::stod(parts[i]));
    return {parts[0], numbers};
}

}  // namespace

std::vector<float> Sound::Mono() const {
    std::vector<float> mono(L.size());
    for (std::size_t i = 0; i < mono.size(); i++) mono[i] = (L[i] + R[i]) / 2;
    return mono;
}

Recording::Recording(const std::string& banks, const JsonValue& config, const JsonValue& controls) {
    for (const auto& entry : std::filesystem::directory_iterator(banks)) {
        std::ifstream file(entry.path(), std::ios::binary);
        const std::string bytes((std::istreambuf_iterator<char>(file)), {});
        _engine.LoadBank(
            std::make_shared<const Audio::AudioBank>(Audio::AudioBank::Load(bytes, entry.path().filename().string())));
    }
    _drive = std::make_unique<Audio::SimulatedDrive>(_engine, WithManualGearbox(config), controls.DeepClone(), BlockSize);
    _drive->OnBlock = [this, block = std::array<float, 2 * BlockSize>()]() mutable {
        _engine.Render(block, 2);
        for (std::size_t i = 0; i < block.size(); i += 2) {
            _sound.L.push_back(block[i]);
            _sound.R.push_back(block[i + 1]);
        }
    };
    _engine.DebugBlockHook = [this](std::int64_t samples, const Audio::AudioFrameData& frame) {
        _speeds.push_back({samples, frame.Rpm});
    };
}

void Recording::Run(double seconds) {
    for (const double end = _drive->Time() + seconds; _drive->Time() < end;) _drive->Step();
}

// The brake holds the speed whatever the engine gives.
void Recording::Hold(double fromRpm, double toRpm, double load, double seconds) {
    const double start = _drive->Time();
    _drive->OnFrame = [=, this](Runtime::SimFrame& frame) {
        const double rpm = fromRpm + (toRpm - fromRpm) * std::min(1.0, (_drive->Time() - start) / seconds);
        const Audio::EngineAudioProfile& profile = *_engine.CurrentProfile();
        const double fullFlow = (profile.Rotary ? 1 : 0.5) * rpm / 60 * profile.DisplacementL / 1000 * 1.1;
        const double boost = load > 0.6 ? profile.MaxBoostKpa * (load - 0.6) / 0.4 : 0;
        frame.EngineState = Physics::EngineStateKind::On;
        frame.Rpm = rpm;
        frame.ShiftTorqueCut = 0;
        frame.EngineFlow.ThrottleArea = frame.EngineFlow.ThrottleCommand = load;
        frame.EngineFlow.ThrottleClosingRate = 0;
        frame.EngineFlow.MapKpa = 30 + 70 * load + boost;
        frame.EngineFlow.AirKgS = fullFlow * frame.EngineFlow.MapKpa / 100;
        frame.EngineFlow.FuelCut = frame.EngineFlow.LimiterFuelCut = false;
        frame.PhysicsState.BoostKpa = boost;
        frame.Cylinders.clear();
    };
    Run(seconds);
    _drive->OnFrame = nullptr;
}

void Recording::Play(std::string_view text) {
    const auto [word, numbers] = Split(text);
    const auto number = [&numbers](std::size_t i, double def) { return i < numbers.size() ? numbers[i] : def; };
    const auto throttle = [this](double value, double seconds) {
        _drive->SetThrottle(value);
        Run(seconds);
    };
    if (word == "start") {
        _drive->Command("start");
        Run(1);
        _drive->Command("release-start");
        Run(1);
    } else if (word == "idle" || word == "lift") {
        throttle(0, number(0, 2));
    } else if (word == "half") {
        throttle(50, number(0, 2));
    } else if (word == "full") {
        throttle(100, number(0, 2));
    } else if (word == "blip") {
        throttle(70, 0.25);
        throttle(0, 1);
    } else if (word == "stop") {
        _drive->SetThrottle(0);
        _drive->Command("stop");
        Run(2);
    } else if (word == "gear") {
        const JsonValue gear = JsonValue::NewObject();
        gear.Set("type", "set-gear");
        gear.Set("gear", number(0, 1));
        _drive->Command(gear);
        Run(0.5);
    } else if (word == "brake") {
        Hold(number(0, 3000), number(0, 3000), number(1, 100) / 100, number(2, 2));
    } else if (word == "pull") {
        Hold(_engine.CurrentProfile()->IdleRpm, _engine.CurrentProfile()->RedlineRpm, number(0, 100) / 100, number(1, 8));
    } else {
        throw std::invalid_argument("unknown word \"" + word + "\"; there are " + std::string(Words));
    }
}

}  // namespace Torvane::Listening
