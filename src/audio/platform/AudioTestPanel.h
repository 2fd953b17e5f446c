#pragma once

#include <mutex>
#include <string>

#include "audio/platform/EngineAudioRunner.h"
#include "base/Thread.h"

namespace Torvane::Audio {

/// Switches for developers who listen: starts, revs and changes the engine, shows what the synthesiser does, and measures
/// what it costs.
class AudioTestPanel : public Platform::Component {
public:
    AudioTestPanel(Runtime::TorvaneRunner& runner, EngineAudioRunner& audio, bool benchmarkOnStart)
        : Component("AudioTestPanel"), _runner(runner), _audio(audio), _benchmarkOnStart(benchmarkOnStart) {}

protected:
    void Started() override;
    void DrawDebugPanel() override;
    void Destroyed() override;

private:
    void DrawDriving(Runtime::SimulationBridge& bridge);
    void DrawEngineChoice(Runtime::SimulationBridge& bridge);
    void DrawSound();
    void StartEngine(Runtime::SimulationBridge& bridge);
    void SetThrottle(Runtime::SimulationBridge& bridge, float percent);
    void StartBenchmark();
    void Say(std::string text);

    Runtime::TorvaneRunner& _runner;
    EngineAudioRunner& _audio;
    const bool _benchmarkOnStart;
    float _throttle = 0;
    std::size_t _engine = 0;
    Thread _benchmark;
    /// The benchmark's thread writes it, too.
    std::string _text;
    std::mutex _textLock;
};

}  // namespace Torvane::Audio
