#include "runtime/platform/TorvaneRunner.h"

#include "platform/app/Application.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "platform/system/Log.h"
#include "runtime/SimClock.h"
#include "runtime/SimulationBridge.h"
#include "runtime/SimulationHost.h"
#include "tuning/catalogue/TuningCatalog.h"

namespace Torvane::Runtime {

using Platform::Files;
using Tuning::TuningCatalog;

TorvaneRunner::TorvaneRunner(Text engineId, float publishIntervalMs)
    : Component("TorvaneRunner"), _engineId(std::move(engineId)), _publishIntervalMs(publishIntervalMs) {}
TorvaneRunner::~TorvaneRunner() = default;

const SimFrame* TorvaneRunner::Frame() const { return _bridge ? _bridge->Frame() : nullptr; }

void TorvaneRunner::Created() {
    const auto tables = Platform::Folders::Data() / TuningCatalog::TablesFile.View(),
               library = Platform::Folders::Data() / TuningCatalog::LibraryFile.View();
    if (!Files::Exist(tables) || !Files::Exist(library)) {
        Platform::Log::Error("TorvaneRunner: the data files " + tables.string() + " and " + library.string() + " are needed");
        SetEnabled(false);
        return;
    }
    _catalog = TuningCatalog::Load(Files::ReadText(tables), Files::ReadText(library), Tuning::TuningAppBehavior::App());
    _model = std::make_unique<Tuning::TuningModel>(Tuning::TuningModel::CreateDefault(*_catalog));
    if (!_engineId.Empty() && _engineId != _model->State.EngineType) _model->SelectEngine(_engineId);
    SimulationHostOptions options{.PublishIntervalMs = static_cast<double>(_publishIntervalMs)};
    if (const Platform::Application* app = Platform::Application::Current(); app && app->IsDriven()) {
        _frameClock = std::make_shared<ManualClock>();
        options.UseThread = false;
        _host = std::make_unique<SimulationHost>(_frameClock, std::move(options));
    } else {
        _host = std::make_unique<SimulationHost>(std::make_shared<StopwatchClock>(), std::move(options));
    }
    _bridge = std::make_unique<SimulationBridge>(*_model, *_host);
}

void TorvaneRunner::Started() {
    if (_bridge) _bridge->Start();
}

void TorvaneRunner::Update(float seconds) {
    if (!_bridge) return;
    if (_frameClock) {
        _frameClock->Advance(1000.0 * seconds);
        _host->RunOnce();
    }
    _bridge->Update();
    if (Platform::Application* app = Platform::Application::Current(); app && !IsStill()) app->StayAwake();
}

bool TorvaneRunner::IsStill() const {
    constexpr double SlowestKph = 0.1;
    if (_bridge->Failed()) return true;
    return _bridge->Initialized() && !_bridge->RuntimeReloading() && _bridge->EngineState() == "off" && _bridge->Frame() &&
           _bridge->Frame()->Drivetrain.SpeedKph < SlowestKph;
}

void TorvaneRunner::AfterUpdates(float) {
    if (_bridge) _bridge->FlushPending();
}

void TorvaneRunner::Quitting() {
    if (_bridge) _bridge->Dispose();
}

void TorvaneRunner::RestWithTheApp() {
    if (!_bridge) return;
    if (Platform::Application::Current()->IsResting())
        _bridge->Pause();
    else
        _bridge->Resume();
}

}  // namespace Torvane::Runtime
