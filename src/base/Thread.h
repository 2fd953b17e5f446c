#pragma once

#include <functional>
#include <future>
#include <string>

namespace Torvane {

enum class ThreadPriority { Normal, AboveNormal };

/// A thread with a name. A failure that leaves its work is written to the error output.
class Thread {
public:
    Thread() = default;
    Thread(std::string name, std::function<void()> work, ThreadPriority priority = ThreadPriority::Normal);

    /// False when it still runs after that time, or without a limit for a negative one. What it uses has to live until
    /// its end, also when nobody waits for it.
    bool Join(int milliseconds = -1) const;
    bool IsRunning() const { return !Join(0); }

private:
    std::shared_future<void> _end;
};

}  // namespace Torvane
