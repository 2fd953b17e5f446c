#pragma once

#include <memory>

#include "base/Text.h"
#include "platform/app/Component.h"

namespace Torvane::Tuning {
class TuningCatalog;
class TuningModel;
}  // namespace Torvane::Tuning

namespace Torvane::Runtime {

class ManualClock;
struct SimFrame;
class SimulationBridge;
class SimulationHost;

/// Brings the simulation to life with the app: loads the catalogue, makes the tune, and runs the bridge frame by frame.
/// Without the delivered data there is no bridge, and everybody else does without.
class TorvaneRunner : public Platform::Component {
public:
    /// An empty engine id keeps the catalogue's default. The interval is that of SimulationHostOptions.
    explicit TorvaneRunner(Text engineId = {}, float publishIntervalMs = 0);
    ~TorvaneRunner() override;

    // Null without data
    SimulationBridge* Bridge() const { return _bridge.get(); }
    Tuning::TuningModel* Model() const { return _bridge ? _model.get() : nullptr; }
    const SimFrame* Frame() const;

protected:
    void Created() override;
    void Started() override;
    void Update(float seconds) override;
    void AfterUpdates(float seconds) override;
    void Focused(bool) override { RestWithTheApp(); }
    void Paused(bool) override { RestWithTheApp(); }
    /// The bridge itself stays for those who end later.
    void Quitting() override;

private:
    void RestWithTheApp();
    /// Neither engine nor car moves, and nothing is on its way to the simulation.
    bool IsStill() const;

    const Text _engineId;
    const float _publishIntervalMs;
    // Later ones use earlier ones.
    std::unique_ptr<const Tuning::TuningCatalog> _catalog;
    std::unique_ptr<Tuning::TuningModel> _model;
    /// The simulation's clock in a driven application, where it goes on with the frames instead of by itself.
    std::shared_ptr<ManualClock> _frameClock;
    std::unique_ptr<SimulationHost> _host;
    std::unique_ptr<SimulationBridge> _bridge;
};

}  // namespace Torvane::Runtime
