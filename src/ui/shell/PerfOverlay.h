#pragma once

#include <optional>

#include "ui/kit/NumberLabel.h"
#include "ui/kit/UiSettings.h"

namespace Torvane::UI {

/// Frame rate, frame times and quality, for whoever tests a device. Shown while the settings say so.
class PerfOverlay : public Element {
public:
    PerfOverlay();

    /// Called with every frame; the time of the 3D view is absent while it rests.
    void Tick(float seconds, double uiMs, std::optional<float> viewMs);

private:
    struct Window {
        float Seconds = 0, LongestFrame = 0;
        double LongestUiMs = 0;
        int Frames = 0;
    };

    NumberLabel& AddItem(const Text& label, const std::optional<Text>& unit);

    NumberLabel& _fps;
    NumberLabel& _average;
    NumberLabel& _worst;
    NumberLabel& _ui;
    NumberLabel& _view;
    Label& _tier;
    std::optional<PerformanceTier> _shownTier;
    Window _window;
};

}  // namespace Torvane::UI
