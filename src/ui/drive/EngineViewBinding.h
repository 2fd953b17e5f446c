#pragma once

#include "ui/drive/EngineViewport.h"
#include "ui/kit/UiSettings.h"
#include "ui/session/DriveController.h"
#include "visuals/engine/EngineView.h"

namespace Torvane::UI {

/// Shows the engine view in the drive page's viewport and hands on what the user wants of its camera. While the viewport
/// can't be seen, the view rests.
class EngineViewBinding {
public:
    /// All must outlive the binding.
    EngineViewBinding(Visuals::EngineView& view, Runtime::TorvaneRunner& runner, EngineViewport& viewport,
                      const DriveController& controller);

    Visuals::EngineView& View;

    /// Called with every frame, after the pages.
    void Tick();
    /// Builds the engine anew at once.
    void RefreshModel() { View.RefreshModel(); }

    /// What a tier of the settings means for 3D pictures.
    static Visuals::EngineVisualQuality QualityFor(PerformanceTier tier);

private:
    void Resize(EngineViewport::Size pixels);

    EngineViewport& _viewport;
    const DriveController& _controller;
    std::optional<Visuals::EngineVisualQuality> _quality;
    int _tuningVersion = 0;
    Subscription _textureChanged;
};

}  // namespace Torvane::UI
