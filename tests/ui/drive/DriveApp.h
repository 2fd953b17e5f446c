#pragma once

#include <algorithm>
#include <stdexcept>

#include "harness/TestApp.h"
#include "runtime/platform/TorvaneRunner.h"
#include "ui/drive/DrivePage.h"
#include "ui/shell/AppShell.h"

namespace Torvane::UI {

/// The whole app on its drive page, without the 3D engine.
struct DriveApp : TestApp {
    Runtime::TorvaneRunner& Runner;
    AppShell& Shell;
    DriveController& Drive;
    DrivePage& Page;

    /// With fingers it is a phone, else a desktop. Coarse pixels are drawn sooner.
    explicit DriveApp(bool touch = false, const Text& engine = "v8")
        : TestApp({.Width = touch ? 411 : 1440, .Height = touch ? 914 : 900, .Scale = 0.5f, .Touch = touch}),
          Runner(App.Add<Runtime::TorvaneRunner>(engine)),
          Shell(App.Add<AppShell>()),
          Drive(Started()),
          Page(*Shell.Drive()) {}

    /// Finds an element by its class, ".card .btn", or by its text.
    Element& Get(std::string_view what) const {
        const std::size_t space = what.starts_with('.') ? what.find(" .") : std::string_view::npos;
        Element* found = TestApp::Find(what.substr(0, space));
        if (found && space != std::string_view::npos) found = found->Find(what.substr(space + 2));
        if (!found) throw std::runtime_error("Nothing shows " + std::string(what));
        return *found;
    }
    /// A place in an element, from its upper left corner to 1, 1.
    static Point In(const Element& element, float x = 0.5f, float y = 0.5f) {
        const Rect box = element.WorldBounds();
        return {box.X + x * box.Width, box.Y + y * box.Height};
    }
    Point In(std::string_view what, float x = 0.5f, float y = 0.5f) const { return In(Get(what), x, y); }
    /// The texts in it, a space between two.
    std::string TextIn(std::string_view what) const {
        std::string texts = Texts(Get(what));
        if (!texts.empty()) texts.pop_back();
        std::ranges::replace(texts, '\n', ' ');
        return texts;
    }

    void StartEngine() {
        Drive.BeginStart();
        WaitFor([&] { return Drive.IsOn(); });
        Drive.ReleaseStart();
        Wait(0.2);
    }

private:
    DriveController& Started() {
        Frames(3);
        // An app that ran before may have left another page.
        Shell.SelectWorkspace("drive");
        Frames();
        return *Shell.Controller();
    }
};

}  // namespace Torvane::UI
