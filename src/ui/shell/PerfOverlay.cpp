#include "ui/shell/PerfOverlay.h"

#include <algorithm>

namespace Torvane::UI {

PerfOverlay::PerfOverlay()
    : Element("perf-overlay"),
      _fps(AddItem("FPS", {})),
      _average(AddItem("帧", " ms")),
      _worst(AddItem("最慢", " ms")),
      _ui(AddItem("界面", " ms")),
      _view(AddItem("3D", " ms")),
      _tier(Ui::Text({}, "perf-overlay__tier", *this)) {
    Pickable = false;
    Ui::Show(*this, false);
}

NumberLabel& PerfOverlay::AddItem(const Text& label, const std::optional<Text>& unit) {
    Element& item = Ui::Layer("perf-overlay__item", *this);
    Ui::Text(label, "perf-overlay__label", item);
    return item.Make<NumberLabel>(unit, "perf-overlay__value");
}

void PerfOverlay::Tick(float seconds, double uiMs, std::optional<float> viewMs) {
    const bool on = UiSettings::PerfOverlay();
    Ui::Show(*this, on);
    if (!on) {
        _window = {};
        return;
    }
    _window.Frames++;
    _window.Seconds += seconds;
    _window.LongestFrame = std::max(_window.LongestFrame, seconds);
    _window.LongestUiMs = std::max(_window.LongestUiMs, uiMs);
    if (_window.Seconds < 0.5f) return;

    _fps.SetValue(static_cast<double>(_window.Frames) / static_cast<double>(_window.Seconds));
    _average.SetValue(static_cast<double>(_window.Seconds) * 1000 / _window.Frames, 1);
    _worst.SetValue(static_cast<double>(_window.LongestFrame) * 1000, 1);
    _ui.SetValue(_window.LongestUiMs, 2);
    if (viewMs)
        _view.SetValue(static_cast<double>(*viewMs), 2);
    else
        _view.SetDash();
    if (const PerformanceTier tier = UiSettings::Tier(); _shownTier != tier) {
        _shownTier = tier;
        _tier.SetText("画质 " + UiSettings::TierLabel(tier).Str());
    }
    _window = {};
}

}  // namespace Torvane::UI
