#include "ui/drive/EngineViewBinding.h"

namespace Torvane::UI {

namespace {

glm::vec2 Vector(Point p) { return {p.X, p.Y}; }

}  // namespace

EngineViewBinding::EngineViewBinding(Visuals::EngineView& view, Runtime::TorvaneRunner& runner, EngineViewport& viewport,
                                     const DriveController& controller)
    : View(view), _viewport(viewport), _controller(controller) {
    view.Initialize();
    view.Bind(&runner);
    _textureChanged = view.TargetTextureChanged.Subscribe([this](std::uint32_t texture) { _viewport.SetTexture(texture); });

    viewport.SizeChanged.Add([this](EngineViewport::Size pixels) { Resize(pixels); });
    viewport.ModeChanged.Add([&view](EngineStructureMode mode) { view.SetMode(mode, false); });
    viewport.ViewChanged.Add([&view](EngineViewAngle angle) { view.SetView(angle, false); });
    viewport.ResetRequested.Add([&view] { view.ResetView(false); });
    viewport.OrbitBy.Add([&view](Point delta) { view.Rotate(Vector(delta)); });
    viewport.PanBy.Add([this](Point delta) { View.Pan(Vector(delta), _viewport.Height()); });
    viewport.ZoomBy.Add([&view](float factor) { view.Zoom(factor, true); });
    viewport.ZoomStep.Add([&view](float factor) { view.Zoom(factor); });
    viewport.WheelBy.Add([&view](float delta) { view.Scroll(delta); });

    view.SetMode(viewport.Mode(), true);
    Resize(viewport.PixelSize());
    viewport.SetTexture(view.TargetTexture());
}

void EngineViewBinding::Resize(EngineViewport::Size pixels) {
    constexpr int Smallest = 32;
    if (pixels.Width >= Smallest && pixels.Height >= Smallest) View.SetViewportSize(pixels.Width, pixels.Height);
}

void EngineViewBinding::Tick() {
    const bool visible = _viewport.IsShown() && _viewport.WorldBounds().Width > 0;
    View.SetEnabled(visible);
    const Visuals::EngineVisualQuality quality = QualityFor(UiSettings::Tier());
    if (quality != _quality) {
        _quality = quality;
        View.SetQuality(quality);
    }
    // A hidden engine is rebuilt once, when it comes back.
    if (!visible || _tuningVersion == _controller.TuningVersion) return;
    _tuningVersion = _controller.TuningVersion;
    RefreshModel();
}

Visuals::EngineVisualQuality EngineViewBinding::QualityFor(PerformanceTier tier) {
    switch (tier) {
        case PerformanceTier::Smooth: return Visuals::EngineVisualQuality::Low;
        case PerformanceTier::Standard: return Visuals::EngineVisualQuality::Medium;
        case PerformanceTier::Quality: break;
    }
    return Visuals::EngineVisualQuality::High;
}

}  // namespace Torvane::UI
