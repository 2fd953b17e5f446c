#include "base/Thread.h"

#include <pthread.h>
#include <sys/resource.h>

#include <chrono>
#include <cstdio>
#include <exception>
#include <thread>

namespace Torvane {

Thread::Thread(std::string name, std::function<void()> work, ThreadPriority priority) {
    std::promise<void> end;
    _end = end.get_future().share();
    std::thread([name = std::move(name), work = std::move(work), priority, end = std::move(end)]() mutable {
        // The system takes 15 characters; an ordinary user may not raise the priority, which does no harm.
        pthread_setname_np(pthread_self(), name.substr(0, 15).c_str());
        if (priority == ThreadPriority::AboveNormal) setpriority(PRIO_PROCESS, 0, -5);
        try {
            work();
        } catch (const std::exception& fault) {
            std::fprintf(stderr, "error: %s: %s\n", name.c_str(), fault.what());
        }
        work = nullptr;
        end.set_value();
    }).detach();
}

bool Thread::Join(int milliseconds) const {
    if (!_end.valid()) return true;
    if (milliseconds >= 0) return _end.wait_for(std::chrono::milliseconds(milliseconds)) == std::future_status::ready;
    _end.wait();
    return true;
}

}  // namespace Torvane
