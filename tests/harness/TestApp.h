#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/app/Application.h"
#include "platform/ui/Key.h"
#include "platform/ui/Panel.h"

namespace Torvane {

/// Empty folders in place of the user's own, for as long as it lives.
class EmptyFolders {
public:
    EmptyFolders();
    ~EmptyFolders();
    EmptyFolders(const EmptyFolders&) = delete;
    EmptyFolders& operator=(const EmptyFolders&) = delete;

    const std::filesystem::path Root;
};

/// An application without a window, used as a person uses it: with a mouse, or with fingers where the options say touch.
/// Its time passes only here, 1/60 s a frame, so that every run is the same. It starts with the first frame; add its
/// components before. Places are points of the panel.
class TestApp {
    EmptyFolders _folders;
    bool _started = false;
    const bool _touch;
    /// The place of the mouse, or of each finger.
    std::vector<Platform::Point> _places;

public:
    explicit TestApp(Platform::ApplicationOptions options = {});

    Platform::Application App;
    Platform::Panel& Panel;

    void Frames(int count = 1);
    void Wait(double seconds);
    /// False when it didn't come true within this time.
    bool WaitFor(const std::function<bool()>& condition, double seconds = 10);

    // Every step shows a frame.
    void Press(Platform::Point place, int finger = 0);
    void MoveTo(Platform::Point place, int finger = 0);
    void Lift(int finger = 0);
    void Click(Platform::Point place);
    void Drag(Platform::Point from, Platform::Point to, int frames = 10);
    void Wheel(Platform::Point place, float notches);
    void Hold(Platform::Key key, bool shift = false, bool control = false);
    void Release(Platform::Key key);
    void Strike(Platform::Key key, bool shift = false, bool control = false);
    void Type(std::string_view text);

    /// The first displayed element with a class (".btn"), or the first displayed label with exactly this text ("启动").
    /// Null without one.
    Platform::Element* Find(std::string_view what) const;
    /// In the middle of what Find finds; throws where there is none.
    void Click(std::string_view what);
    /// The displayed texts in an element, a line each.
    static std::string Texts(const Platform::Element& element);

    /// In points.
    void Resize(int width, int height);
    void SavePicture(const std::filesystem::path& file) const;

private:
    Platform::Point InPixels(Platform::Point place) const { return place * Panel.PixelsPerPoint(); }
    Platform::Point& PlaceOf(int finger);
};

}  // namespace Torvane
