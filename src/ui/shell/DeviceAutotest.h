#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "runtime/SimulationBridge.h"
#include "ui/session/DriveController.h"

namespace Torvane::UI {

/// Drives the app without a person, so that a device can be judged: holds the throttle of a running engine, or drives a
/// circuit for a while and writes a report.
class DeviceAutotest {
public:
    /// "race", "race:60" in seconds, or a throttle in percent.
    struct Request {
        bool Race = false;
        double Seconds = 30, Throttle = 40;
        static Request Parse(std::string_view text);
    };

    /// The test that the environment or the command line asks for; null when they don't.
    static std::unique_ptr<DeviceAutotest> TryCreate(DriveController& controller);
    static std::filesystem::path ReportPath();
    /// The steering towards the road ahead, from -1 to 1.
    static double Pursue(const Runtime::TrackLayout& layout, const Runtime::SimFrame& frame);

    DeviceAutotest(DriveController& controller, const Request& request);

    /// Called with every frame.
    void Tick(float seconds);

private:
    enum class Step : std::uint8_t { Waiting, Entering, Starting, Driving, Stopping, Leaving, Done };

    /// What the frames of the drive were like; times in seconds.
    struct Frames {
        int Count = 0, Over22Ms = 0, Over33Ms = 0, Landscape = 0;
        double Sum = 0, Worst = 0, WorstEntering = 0;
        int Width = 0, Height = 0;
    };

    void Enter(Step step);
    bool EngineRests() const;
    void TickThrottle();
    void TickRace(float seconds);
    void Drive(float seconds);
    std::string Report() const;

    DriveController& _controller;
    const Request _request;
    Step _step = Step::Waiting;
    /// The time spent in this step.
    double _seconds = 0;
    bool _wasAutomatic = false;

    StartRequestResult _startResult = StartRequestResult::Ignored;
    bool _started = false, _offTrack = false;
    double _topKph = 0, _reachedM = 0;
    Frames _frames;
};

}  // namespace Torvane::UI
