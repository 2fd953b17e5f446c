#pragma once

#include <array>
#include <optional>

#include "base/Event.h"
#include "platform/ui/Image.h"
#include "ui/drive/TouchGestureRecognizer.h"
#include "ui/kit/PressButton.h"
#include "visuals/engine/EngineViewMode.h"

namespace Torvane::UI {

using EngineStructureMode = Visuals::EngineViewMode;
using Visuals::EngineViewAngle;

/// Shows the picture of the running engine and makes camera wishes of drags, wheel and fingers. It draws nothing in 3D
/// itself: until it is given a picture, a small crank turns in its place. A finger that comes down on the engine belongs to
/// it alone: the page under it doesn't scroll.
class EngineViewport : public Element {
public:
    static inline const std::array<Text, 4> ModeLabels{"半剖", "完整", "透视", "分离"};
    static inline const std::array<Text, 4> ViewLabels{"立体", "前视", "侧视", "俯视"};
    static constexpr Text ElementName = "EngineViewport";
    static constexpr float ZoomInStep = 0.8f, ZoomOutStep = 1.25f;

    EngineViewport();
    ~EngineViewport() override;

    Event<EngineStructureMode> ModeChanged;
    Event<EngineViewAngle> ViewChanged;
    Event<> ResetRequested;
    // Movements in points; factors below 1 come closer.
    Event<Point> OrbitBy;
    Event<Point> PanBy;
    /// Follows two fingers.
    Event<float> ZoomBy;
    Event<float> ZoomStep;
    /// A notch of the wheel is 100; positive moves away.
    Event<float> WheelBy;
    struct Size {
        int Width, Height;
    };
    /// The picture's new size, in pixels.
    Event<Size> SizeChanged;

    /// The layer over the picture and under the chips.
    Element& Overlay() const { return *_overlay; }
    /// The top of the overlay, for the page's titles.
    Element& TitleSlot() const { return *_titleSlot; }

    EngineStructureMode Mode() const { return _mode; }
    void SetMode(EngineStructureMode mode);
    EngineViewAngle View() const { return _view; }
    void SetView(EngineViewAngle view);
    void RequestReset();
    void RequestZoomStep(float factor) { ZoomStep(factor); }

    /// False while nobody can see it; it then lets go of all fingers.
    bool IsShown() const { return _shown; }
    void SetShown(bool shown);
    void SetPixelsPerPoint(float value);
    Size PixelSize() const;

    /// 0 for none.
    void SetTexture(std::uint32_t texture);
    /// The picture in the texture is another one now.
    void MarkTextureDirty() { _image->MarkDirty(); }
    /// Turns the crank that stands in for the picture.
    void SetCrankDegrees(double degrees);

    /// Once a displayed frame, with a clock in seconds.
    void TickTouches(double time);
    /// Takes these touches in place of the device's.
    void FeedTouches(std::span<const TouchSample> samples, double time);
    /// The place in the panel of what the device tells in pixels from the lower left corner.
    Point ScreenToPanelPoint(Point screen) const { return TouchSample::ScreenToPanelPoint(GetPanel(), screen); }

private:
    /// A mouse, or a finger that the interface reports as a pointer.
    struct Pointer {
        int Id = -1;
        bool IsMouse = false;
        Point Position;
    };

    void BuildChips();
    void ListenToPointers();
    /// False when it means nothing here.
    bool TakePointer(const UiEvent& event);
    void PointerMove(UiEvent& event);
    void EndPointer(int id);
    void Pinch(Point primary, Point secondary);

    bool StartsTouchGesture(Point position) const;
    bool JoinsTouchGesture(Point position) const;
    void CancelTouches();
    void Block(Element& root);
    void Unblock();
    /// The viewport stands in no panel any more.
    void Leave();
    bool Blocks(const UiEvent& event);

    void DrawGrid(Platform::Painter& painter) const;

    Platform::Image* _image;
    Element* _placeholder;
    Element* _crank;
    Element* _overlay;
    Element* _titleSlot;
    Element* _chips;
    Element* _zoomColumn;
    PressButton* _modeChip;
    PressButton* _viewChip;

    EngineStructureMode _mode = EngineStructureMode::Cutaway;
    EngineViewAngle _view = EngineViewAngle::Iso;
    bool _shown = true;
    float _pixelsPerPoint = 1;
    std::optional<float> _crankDegrees;

    Pointer _primary, _secondary;
    /// The mouse moves the engine instead of turning it.
    bool _mousePans = false;

    TouchGestureRecognizer _gestures;
    /// Fingers, as bits, that the rest of the interface doesn't get.
    std::uint32_t _reserved = 0;
    /// The element that keeps the fingers from the rest; null while the viewport is in no panel.
    Element* _blockedRoot = nullptr;
    std::array<int, 4> _blockers{};
};

}  // namespace Torvane::UI
