#pragma once

#include <algorithm>
#include <filesystem>
#include <memory>
#include <optional>
#include <vector>

#include "harness/TestApp.h"
#include "platform/system/Folders.h"
#include "runtime/platform/TorvaneRunner.h"
#include "ui/kit/NeutralNames.h"
#include "ui/kit/UiScaler.h"
#include "ui/session/pages/GarageDialog.h"
#include "ui/session/pages/VehiclePage.h"
#include "ui/session/pages/WorkshopPage.h"

namespace Torvane::UI {

/// The pages of the workshop on a real simulation, without the app's frame around them: one page at a time, and dialogs.
class PagesHost : public Platform::Component {
public:
    PagesHost(TestApp& app, Runtime::TorvaneRunner& runner) : Component("PagesHost"), _app(app), _runner(runner) {}

    /// A runner and its pages; the first frames have passed.
    static PagesHost& Show(TestApp& app, const Text& engine = "v8") {
        auto& runner = app.App.Add<Runtime::TorvaneRunner>(engine);
        auto& host = app.App.Add<PagesHost>(app, runner);
        app.WaitFor([&] { return runner.Frame() != nullptr; });
        app.Frames(2);
        return host;
    }

    std::optional<DriveController> Drive;
    std::optional<TuneStorage> Storage;
    std::optional<TuneSession> Session;
    std::unique_ptr<GarageDialog> Garage;
    /// What the garage's last choice came to.
    std::optional<bool> Loaded;
    ModalHost* Modals = nullptr;
    Platform::ScrollView* Scroll = nullptr;

    void ShowVehicle() {
        Ui::Show(*_workshop, false);
        Ui::Show(*_vehicle, true);
    }
    void OpenGarage() {
        if (Garage)
            Garage->Refresh();
        else
            Garage = std::make_unique<GarageDialog>(*Session, [this](bool atOnce) { Loaded = atOnce; });
        Modals->Open(Garage->Dialog);
    }
    bool StartEngine() {
        if (Drive->Bridge.BeginStartHold(true) != Runtime::StartRequestResult::Started) return false;
        const bool on = _app.WaitFor([&] { return Drive->IsOn(); });
        Drive->ReleaseStart();
        return on;
    }

protected:
    void Started() override {
        NeutralNames::Initialize(_runner.Model()->Catalog);
        Drive.emplace(*_runner.Bridge());
        Storage.emplace();
        Session.emplace(*Drive, *Storage);

        Element& root = _app.Panel.Root();
        root.AddClass("app-root");
        root.SetClass("is-touch", UiScaler::IsTouchDevice());
        UiScaler::ApplyBreakpoint(root, UiScaler::BreakpointFor(_app.Panel.Width()));
        Scroll = &root.Make<Platform::ScrollView>("app__scroll");
        Scroll->Content().AddClass("app__content");
        _workshop = &Scroll->Content().Make<WorkshopPage>(
            *Drive, *Session, [this] { OpenGarage(); }, [this](const std::shared_ptr<Modal>& dialog) { Modals->Open(dialog); });
        _vehicle = &Scroll->Content().Make<VehiclePage>(*Drive, *Session);
        Ui::Show(*_vehicle, false);
        Modals = &root.Make<ModalHost>();

        std::vector<std::filesystem::path> sheets;
        for (const auto& file : std::filesystem::directory_iterator(Platform::Folders::Data() / "styles"))
            sheets.push_back(file.path());
        // "base.css" and "kit.css" come before what uses them.
        std::sort(sheets.begin(), sheets.end());
        _app.Panel.SetStyleSheet(Platform::StyleSheet::Load(sheets));
    }
    void Update(float seconds) override {
        Drive->Tick(seconds);
        Session->Tick(seconds);
        if (_workshop->IsDisplayed())
            _workshop->Tick(seconds);
        else
            _vehicle->Tick(seconds);
    }

private:
    TestApp& _app;
    Runtime::TorvaneRunner& _runner;
    WorkshopPage* _workshop = nullptr;
    VehiclePage* _vehicle = nullptr;
};

}  // namespace Torvane::UI
