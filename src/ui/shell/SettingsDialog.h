#pragma once

#include <memory>

#include "ui/kit/Modal.h"

namespace Torvane::Audio {
class EngineAudioRunner;
}

namespace Torvane::UI {

/// Sound, performance, and what the app is made of. Every change holds at once and is stored.
struct SettingsDialog {
    /// Without an audio runner sounds are set for a later start.
    static std::shared_ptr<Modal> Create(Audio::EngineAudioRunner* audio);
    /// What is stored, to the sound.
    static void ApplySound(Audio::EngineAudioRunner& audio);
};

}  // namespace Torvane::UI
