#pragma once

#include <exception>
#include <string>
#include <string_view>

#include "base/Text.h"

namespace Torvane::Platform {

/// A part of the app that lives as long as the app does. The application calls it on the main thread only, in the order
/// in which components were added; when the app ends, in the opposite order. An exception ends only the call that it
/// leaves, and is logged.
class Component {
public:
    /// The name begins its log lines.
    explicit Component(Text name) : Name(std::move(name)) {}
    virtual ~Component() = default;
    Component(const Component&) = delete;
    Component& operator=(const Component&) = delete;

    const Text Name;

    /// A disabled component gets no calls of the frame; others still find and use it.
    bool IsEnabled() const { return _enabled; }
    void SetEnabled(bool enabled);

protected:
    /// All components of the app exist, none is started. One that fails here is disabled.
    virtual void Created() {}
    /// Once, before its first frame. All components are created.
    virtual void Started() {}
    /// Called after Created and with every change; off also before Destroyed.
    virtual void EnabledChanged(bool /*enabled*/) {}

    /// Every frame, after input and its events, with the seconds since the last frame.
    virtual void Update(float /*seconds*/) {}
    /// Called after the updates of all components, before the interface is laid out and pictures are drawn.
    virtual void AfterUpdates(float /*seconds*/) {}

    /// Called with every picture while the application shows debug panels: draws with Dear ImGui, in pixels.
    virtual void DrawDebugPanel() {}

    /// The window got or lost the focus.
    virtual void Focused(bool /*focused*/) {}
    /// The system suspended the app or let it go on.
    virtual void Paused(bool /*paused*/) {}
    /// The app ends; everything still works.
    virtual void Quitting() {}
    /// No sound is asked for any more. The other components still exist.
    virtual void Destroyed() {}

private:
    friend class Application;

    /// False when the callback failed.
    template <class Callback>
    bool Call(std::string_view moment, Callback callback) {
        try {
            callback();
            return true;
        } catch (const std::exception& fault) {
            Report(moment, fault.what());
        } catch (...) {
            Report(moment, "unknown failure");
        }
        return false;
    }
    void Report(std::string_view moment, std::string_view fault);
    void TellEnabled();

    bool _enabled = true, _created = false, _started = false;
    /// What EnabledChanged said last.
    bool _told = false;
    /// A failure that comes again every frame is logged once.
    std::string _lastReport;
};

}  // namespace Torvane::Platform
