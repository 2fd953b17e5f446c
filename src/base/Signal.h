#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace Torvane {

/// Wakes one waiting thread and is then unset again; setting it several times before a wait wakes once.
class AutoResetSignal {
public:
    void Set() {
        {
            const std::lock_guard guard(_lock);
            _set = true;
        }
        _changed.notify_one();
    }
    /// Waits so long for the signal, without a limit for -1. False when the time passed.
    bool Wait(int ms) {
        std::unique_lock guard(_lock);
        const auto set = [this] { return _set; };
        if (ms < 0)
            _changed.wait(guard, set);
        else if (!_changed.wait_for(guard, std::chrono::milliseconds(ms), set))
            return false;
        _set = false;
        return true;
    }

private:
    std::mutex _lock;
    std::condition_variable _changed;
    bool _set = false;
};

}  // namespace Torvane
