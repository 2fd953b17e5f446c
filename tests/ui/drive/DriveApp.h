#pragma once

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

    /// With fingers it is a phone, else a desktop.
    explicit DriveApp(bool touch = false, const Text& engine = "v8")
        : TestApp({.Width = touch ? 411 : 1440, .Height = touch ? 914 : 900, .Touch = touch}),
          Runner(App.Add<Runtime::TorvaneRunner>(engine)),
          Shell(App.Add<AppShell>()),
          Drive(Started()),
          Page(*Shell.Drive()) {}

    Element& Get(std::string_view what) const {
        Element* found = TestApp::Find(what);
        if (!found) throw std::runtime_error("Nothing shows " + std::string(what));
        return *found;
    }
    /// A place in what Get gets, from its upper left corner to 1, 1.
    Point In(std::string_view what, float x = 0.5f, float y = 0.5f) const {
        const Rect box = Get(what).WorldBounds();
        return {box.X + x * box.Width, box.Y + y * box.Height};
    }
    std::string TextIn(std::string_view what) const { return Texts(Get(what)); }

    void StartEngine() {
        Drive.BeginStart();
        WaitFor([&] { return Drive.IsOn(); });
        Drive.ReleaseStart();
        Wait(0.2);
    }

private:
    DriveController& Started() {
        Frames(3);
        return *Shell.Controller();
    }
};

}  // namespace Torvane::UI
