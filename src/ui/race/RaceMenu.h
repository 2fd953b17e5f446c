#pragma once

#include <functional>

#include "ui/kit/PressButton.h"
#include "ui/kit/TouchControlRouter.h"

namespace Torvane::UI {

/// The switches of a race. It closes with every choice, and by itself after a while.
class RaceMenu : public Element {
public:
    /// Fingers reach its items through the router.
    explicit RaceMenu(TouchControlRouter& touches);

    /// The item closes the menu before it acts.
    PressButton& Add(const Text& text, std::string_view classes, std::function<void()> chosen);
    /// "影子车 开" for an item that switches something.
    static void ShowSwitch(PressButton& item, const Text& on, const Text& off, bool isOn);

    bool IsOpen() const { return _seconds > 0; }
    void SetOpen(bool open);
    void Tick(float seconds);

private:
    TouchControlRouter& _touches;
    /// The time until the menu closes by itself; 0 while it is closed.
    float _seconds = 0;
};

}  // namespace Torvane::UI
