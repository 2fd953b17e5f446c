#pragma once

#include <atomic>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace Torvane::Audio {

/// Hands records from one thread to one other without locks. A full ring takes no more.
template <class T>
class Ring {
public:
    /// Room for at least so many.
    explicit Ring(std::size_t capacity) : _slots(std::bit_ceil(capacity)) {}

    // The writing thread
    /// The record to fill, or null when there is no room.
    T* TryBeginWrite() {
        const std::size_t head = _head.load(std::memory_order_relaxed);
        return head - _tail.load(std::memory_order_acquire) < _slots.size() ? &At(head) : nullptr;
    }
    void EndWrite() { _head.store(_head.load(std::memory_order_relaxed) + 1, std::memory_order_release); }
    /// False when there was no room; the record counts as dropped then.
    bool TryPush(const T& record) {
        T* slot = TryBeginWrite();
        if (!slot) {
            _dropped++;
            return false;
        }
        *slot = record;
        EndWrite();
        return true;
    }

    // The reading thread
    /// The oldest unread record, or null.
    const T* TryPeek() {
        const std::size_t tail = _tail.load(std::memory_order_relaxed);
        return tail < _head.load(std::memory_order_acquire) ? &At(tail) : nullptr;
    }
    void Pop() { _tail.store(_tail.load(std::memory_order_relaxed) + 1, std::memory_order_release); }
    bool TryPop(T& record) {
        const T* oldest = TryPeek();
        if (!oldest) return false;
        record = *oldest;
        Pop();
        return true;
    }
    /// Leaves out whatever is unread.
    void ClearFromConsumer() { _tail.store(_head.load(std::memory_order_acquire), std::memory_order_release); }
    std::size_t Count() const { return _head.load(std::memory_order_acquire) - _tail.load(std::memory_order_relaxed); }

    // Any thread
    std::int64_t Dropped() const { return _dropped; }

private:
    T& At(std::size_t counter) { return _slots[counter & (_slots.size() - 1)]; }

    std::vector<T> _slots;
    std::atomic<std::size_t> _head = 0, _tail = 0;  // only grow
    std::atomic<std::int64_t> _dropped = 0;
};

}  // namespace Torvane::Audio
