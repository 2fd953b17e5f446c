#pragma once

#include <atomic>
#include <chrono>

namespace Torvane::Runtime {

/// Milliseconds on one scale for the simulation's thread and everybody who reads its frames.
class ISimClock {
public:
    virtual ~ISimClock() = default;
    virtual double NowMs() const = 0;
};

/// Real time since it was made; never goes back.
class StopwatchClock : public ISimClock {
public:
    double NowMs() const override {
        return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - _origin).count();
    }

private:
    const std::chrono::steady_clock::time_point _origin = std::chrono::steady_clock::now();
};

/// Stands still until it is set.
class ManualClock : public ISimClock {
public:
    explicit ManualClock(double startMs = 0) : _now(startMs) {}
    double NowMs() const override { return _now.load(); }
    void Set(double ms) { _now.store(ms); }
    void Advance(double ms) { _now.store(_now.load() + ms); }

private:
    std::atomic<double> _now;
};

}  // namespace Torvane::Runtime
