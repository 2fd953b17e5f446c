#pragma once

#include <array>
#include <span>
#include <vector>

#include "platform/input/Input.h"
#include "platform/ui/Element.h"

namespace Torvane::UI {

struct TouchSample {
    /// The finger's number, the same from the beginning of a touch to its end.
    int FingerId = 0;
    /// The finger's place in the panel.
    Platform::Point Position;
    Platform::TouchPhase Phase = Platform::TouchPhase::Began;

    using Buffer = std::array<TouchSample, 10>;
    /// The place in the panel of what the device tells in pixels from the lower left corner; the same without a panel.
    static Platform::Point ScreenToPanelPoint(const Platform::Panel* panel, Platform::Point screen);
    /// The device's touches in this frame, as many as the buffer holds.
    static std::span<const TouchSample> OfDevice(const Platform::Panel* panel, Buffer& buffer);
};

/// A control that fingers hold directly, past the interface's own events. Positions are points of the panel.
class IDeviceTouchControl {
public:
    virtual ~IDeviceTouchControl() = default;
    /// False refuses the finger.
    virtual bool TouchBegan(int finger, Platform::Point position) = 0;
    virtual void TouchMoved(int finger, Platform::Point position) = 0;
    /// Cancelled when the finger was taken away rather than lifted.
    virtual void TouchEnded(int finger, Platform::Point position, bool cancelled) = 0;
};

/// Lets several fingers work several controls of a screen at once: it gives each finger to the control on which it came
/// down, and keeps the interface's own presses away from those controls meanwhile. A member of the screen that it serves;
/// the screen calls Tick with every frame.
class TouchControlRouter {
public:
    /// A control remembers who holds it by one number: a pointer of the interface, or a finger plus this.
    static constexpr int FingerKeyBase = 1000;
    static constexpr int MaxFingers = std::tuple_size_v<TouchSample::Buffer>;
    static bool IsFingerKey(int key) { return key >= FingerKeyBase; }

    /// The controls lie below the owner.
    explicit TouchControlRouter(Platform::Element& owner);
    TouchControlRouter(const TouchControlRouter&) = delete;
    TouchControlRouter& operator=(const TouchControlRouter&) = delete;

    /// Gives an element's touches to the control. Both live as long as the router.
    void Add(Platform::Element& element, IDeviceTouchControl& control);
    template <class Control>
    void Add(Control& control) {
        Add(control, control);
    }

    void Tick();
    /// Takes these touches in place of the device's.
    void Feed(std::span<const TouchSample> touches);
    void CancelAll();

    /// Something touches the screen.
    bool Active() const;
    int FingerCount() const { return _count; }

private:
    struct Pair {
        Platform::Element* Element;
        IDeviceTouchControl* Control;
    };
    struct Finger {
        int Id;
        IDeviceTouchControl* Control;
        Platform::Point Position;
        bool Seen;
    };

    void Process(std::span<const TouchSample> touches);
    void Take(const TouchSample& touch);
    void Release(int index, Platform::Point position, bool cancelled);
    IDeviceTouchControl* ControlAround(const Platform::Element* element) const;
    void KeepAway(Platform::UiEvent& event) const;

    Platform::Element& _owner;
    std::vector<Pair> _pairs;
    std::array<Finger, MaxFingers> _fingers{};
    int _count = 0;
    /// The fingers came through Feed.
    bool _synthetic = false;
};

}  // namespace Torvane::UI
