#pragma once

#include <algorithm>
#include <exception>
#include <functional>
#include <memory>
#include <vector>

namespace Torvane {

/// Keeps a handler subscribed for as long as it lives.
class Subscription {
public:
    Subscription() = default;
    explicit Subscription(std::shared_ptr<bool> alive) : _alive(std::move(alive)) {}
    Subscription(Subscription&&) noexcept = default;
    Subscription& operator=(Subscription&& other) noexcept {
        if (this != &other) {
            Reset();
            _alive = std::move(other._alive);
        }
        return *this;
    }
    ~Subscription() { Reset(); }

    void Reset() {
        if (_alive) *_alive = false;
        _alive.reset();
    }

private:
    std::shared_ptr<bool> _alive;
};

/// Multicast callbacks of one thread. A handler may subscribe, unsubscribe or destroy the event's own
/// owner while it runs. All handlers are called, also when one throws; the first exception then goes on.
template <class... Args>
class Event {
public:
    using Handler = std::function<void(Args...)>;

    Event() = default;
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;

    bool HasHandlers() const {
        return std::any_of(_list->Slots.begin(), _list->Slots.end(), [](const auto& slot) { return *slot->Alive; });
    }

    /// Called until the subscription ends.
    [[nodiscard]] Subscription Subscribe(Handler handler) {
        auto alive = std::make_shared<bool>(true);
        _list->Slots.push_back(std::make_shared<Slot>(Slot{std::move(handler), alive}));
        return Subscription(std::move(alive));
    }

    /// Called for as long as the event lives.
    void Add(Handler handler) {
        _list->Slots.push_back(std::make_shared<Slot>(Slot{std::move(handler), std::make_shared<bool>(true)}));
    }

    void operator()(Args... args) const {
        const std::shared_ptr<List> list = _list;
        if (list->Slots.empty()) return;
        std::exception_ptr failure;
        ++list->Depth;
        // Handlers added by a handler are first called by the next event.
        const std::size_t count = list->Slots.size();
        for (std::size_t i = 0; i < count; ++i) {
            const std::shared_ptr<Slot> slot = list->Slots[i];
            if (!*slot->Alive) continue;
            try {
                slot->Call(args...);
            } catch (...) {
                if (!failure) failure = std::current_exception();
            }
        }
        if (--list->Depth == 0) std::erase_if(list->Slots, [](const auto& slot) { return !*slot->Alive; });
        if (failure) std::rethrow_exception(failure);
    }

private:
    struct Slot {
        Handler Call;
        std::shared_ptr<bool> Alive;
    };
    struct List {
        std::vector<std::shared_ptr<Slot>> Slots;
        int Depth = 0;
    };
    std::shared_ptr<List> _list = std::make_shared<List>();
};

}  // namespace Torvane
