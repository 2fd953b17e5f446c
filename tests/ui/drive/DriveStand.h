#pragma once

#include <filesystem>
#include <memory>
#include <optional>

#include "platform/app/Application.h"
#include "platform/system/Folders.h"
#include "runtime/platform/TorvaneRunner.h"
#include "ui/drive/DrivePage.h"
#include "ui/drive/EngineViewBinding.h"
#include "ui/drive/MobileConsole.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

/// The drive page alone, on a real simulation, with the touch console where the screen calls for it. Needs a runner that was
/// added before; with an engine view it shows the engine, too.
class DriveStand : public Platform::Component {
public:
    explicit DriveStand(Runtime::TorvaneRunner& runner, Visuals::EngineView* view = nullptr)
        : Component("DriveStand"), _runner(runner), _view(view) {}

    std::unique_ptr<DriveController> Controller;
    std::unique_ptr<TuneStorage> Storage;
    std::unique_ptr<TuneSession> Session;
    DrivePage* Page = nullptr;
    MobileConsole* Console = nullptr;
    Platform::ScrollView* Scroll = nullptr;

    const Runtime::SimFrame& Frame() const { return *_runner.Frame(); }

protected:
    void Created() override {
        Controller = std::make_unique<DriveController>(*_runner.Bridge());
        Storage = std::make_unique<TuneStorage>();
        Session = std::make_unique<TuneSession>(*Controller, *Storage);
    }

    void Started() override {
        Platform::Panel& panel = Platform::Application::Current()->GetPanel();
        const std::filesystem::path styles = Platform::Folders::Data() / "styles";
        panel.SetStyleSheet(Platform::StyleSheet::Load(
            std::array{styles / "base.css", styles / "controls.css", styles / "kit.css", styles / "drive.css"}));

        Element& root = panel.Root();
        const float width = panel.Width(), height = panel.Height();
        const bool touch = UiScaler::IsTouchDevice(), hasConsole = touch && width < 860;
        root.AddClass("app-root");
        root.SetClass("is-touch", touch);
        root.SetClass("is-landscape", height < width);
        root.SetClass("has-console", hasConsole);
        UiScaler::ApplyBreakpoint(root, UiScaler::BreakpointFor(width));

        Scroll = &root.Make<Platform::ScrollView>();
        Scroll->Set(StyleProperty::Height, Percent(100));
        Scroll->SetScrollerVisible(!touch);
        const float padding = width < 720 ? 8 : width < 1180 ? 12 : 16;
        for (const StyleProperty side :
             {StyleProperty::PaddingLeft, StyleProperty::PaddingTop, StyleProperty::PaddingRight, StyleProperty::PaddingBottom})
            Scroll->Content().Set(side, padding);
        Page = &Scroll->Content().Make<DrivePage>(*Controller, Session.get());
        Page->ApplyBreakpoint(UiScaler::BreakpointFor(width), touch);
        Page->Viewport().SetPixelsPerPoint(panel.PixelsPerPoint());
        Controller->Notice.Add([this](const Text& text) { Page->SetNotice(text); });
        if (hasConsole) {
            Console = &root.Make<MobileConsole>(*Controller);
            for (const StyleProperty side : {StyleProperty::Left, StyleProperty::Right, StyleProperty::Bottom})
                Console->Set(side, 6.0f);
        }
        if (_view) _binding.emplace(*_view, _runner, Page->Viewport(), *Controller);
    }

    void Update(float seconds) override {
        Controller->Tick(seconds);
        Session->Tick(seconds);
        Page->Tick(seconds, Scroll->WorldBounds());
        if (Console) Console->Tick(seconds);
        if (_binding) _binding->Tick();
    }

private:
    Runtime::TorvaneRunner& _runner;
    Visuals::EngineView* _view;
    std::optional<EngineViewBinding> _binding;
};

}  // namespace Torvane::UI
