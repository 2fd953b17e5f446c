#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "audio/EngineSoundEngine.h"
#include "base/Event.h"
#include "platform/app/Component.h"
#include "runtime/platform/TorvaneRunner.h"

namespace Torvane::Audio {

/// What the sound is played on. Phones' own speakers get it without the bass that they cannot reproduce.
enum class OutputMode : std::uint8_t { Auto, FullRange, PhoneSpeaker };

/// Lets the simulated engine be heard: plays the sound engine on the device and feeds it with what the bridge publishes.
/// Without sample banks the app stays silent.
class EngineAudioRunner : public Platform::Component {
public:
    EngineAudioRunner() : Component("EngineAudioRunner") {}

    /// The sound engine; null before this component is created.
    EngineSoundEngine* Engine() const { return _engine.get(); }

    OutputMode Output() const { return _output; }
    void SetOutput(OutputMode mode);
    /// The sound is made for a phone's own speaker.
    bool PhoneSpeakerActive() const;

    /// Voices the engine anew, after a change of the tune that can be heard.
    void RefreshProfile();

protected:
    void Created() override;
    void Update(float seconds) override;
    void Focused(bool) override { DecideWhatIsHeard(); }
    void Paused(bool) override { DecideWhatIsHeard(); }
    void Destroyed() override;

private:
    void LoadBanks();
    void DecideWhatIsHeard();

    Runtime::TorvaneRunner* _runner = nullptr;
    std::unique_ptr<EngineSoundEngine> _engine;
    OutputMode _output = OutputMode::Auto;
    Subscription _events;
    /// The engine last voiced, or tried.
    std::optional<Text> _voiced;
};

}  // namespace Torvane::Audio
