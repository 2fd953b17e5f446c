#pragma once

#include <coroutine>
#include <exception>
#include <utility>

namespace Torvane::Runtime {

/// Something that a routine waits for.
class Waiting {
public:
    virtual ~Waiting() = default;
    /// True when the wait is over.
    virtual bool Poll() = 0;
};

/// A procedure that goes on a little with each displayed frame. Written as a coroutine that awaits a Waiting.
class Routine {
public:
    struct promise_type {
        Waiting* Awaited = nullptr;
        std::exception_ptr Failure;

        Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
        std::suspend_always initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { Failure = std::current_exception(); }
    };

    Routine() = default;
    Routine(Routine&& other) noexcept : _handle(std::exchange(other._handle, {})) {}
    Routine& operator=(Routine&& other) noexcept {
        std::swap(_handle, other._handle);
        return *this;
    }
    ~Routine() {
        if (_handle) _handle.destroy();
    }

    /// One that runs, not one that is over.
    explicit operator bool() const { return _handle && !_handle.done(); }
    /// Goes on as far as possible; throws what the routine throws.
    void Step() {
        promise_type& promise = _handle.promise();
        if (promise.Awaited && !promise.Awaited->Poll()) return;
        promise.Awaited = nullptr;
        _handle.resume();
        if (promise.Failure) std::rethrow_exception(std::exchange(promise.Failure, {}));
    }

private:
    explicit Routine(std::coroutine_handle<promise_type> handle) : _handle(handle) {}
    std::coroutine_handle<promise_type> _handle;
};

}  // namespace Torvane::Runtime
