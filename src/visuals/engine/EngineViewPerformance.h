#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "platform/app/Component.h"
#include "runtime/platform/TorvaneRunner.h"
#include "visuals/engine/EngineView.h"

namespace Torvane::Visuals {

/// Measures the engine view on four running engines at the highest and the lowest quality, writes a report and ends the
/// app. Whether it ran to its end stands in `succeeded`, since the app's end destroys it.
class EngineViewPerformance : public Platform::Component {
public:
    EngineViewPerformance(Runtime::TorvaneRunner& runner, EngineView& view, std::filesystem::path report, bool& succeeded)
        : Component("EngineView perf"), _runner(runner), _view(view), _file(std::move(report)), _succeeded(succeeded) {}

protected:
    void Started() override;
    void Update(float seconds) override;

private:
    enum class Phase : std::uint8_t { SetUp, Starting, Settling, Measuring };
    struct Sums {
        int Frames = 0;
        std::int64_t DrawCalls = 0, Batches = 0, ShaderChanges = 0, Triangles = 0, Allocated = 0;
        int MostDrawCalls = 0, MostShadowCasters = 0;
        double UpdateMs = 0, LongestUpdateMs = 0;
    };

    void SetUp();
    void Measure();
    void AddLine();
    void Finish();
    void Enter(Phase phase);

    Runtime::TorvaneRunner& _runner;
    EngineView& _view;
    const std::filesystem::path _file;
    bool& _succeeded;
    std::string _report;
    std::size_t _engine = 0;
    EngineVisualQuality _tier = EngineVisualQuality::High;
    Phase _phase = Phase::SetUp;
    /// The time since the phase began.
    double _seconds = 0;
    Sums _sums;
    std::int64_t _allocatedBefore = 0;
};

}  // namespace Torvane::Visuals
