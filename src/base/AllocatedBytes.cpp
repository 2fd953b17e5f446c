#include "base/AllocatedBytes.h"

#include <cstdlib>
#include <new>

namespace {

thread_local std::int64_t allocated = 0;

void* Counted(void* memory, std::size_t size) {
    if (!memory) throw std::bad_alloc();
    allocated += static_cast<std::int64_t>(size);
    return memory;
}

}  // namespace

// The other forms of new and delete end here.
void* operator new(std::size_t size) { return Counted(std::malloc(size ? size : 1), size); }
void* operator new(std::size_t size, std::align_val_t alignment) {
    const auto step = static_cast<std::size_t>(alignment);
    return Counted(std::aligned_alloc(step, (size + step - 1) / step * step), size);
}
// The sanitizer brings its own of this one.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    allocated += static_cast<std::int64_t>(size);
    return std::malloc(size ? size : 1);
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
void operator delete(void* memory, std::align_val_t) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t, std::align_val_t) noexcept { std::free(memory); }

namespace Torvane {

std::int64_t AllocatedBytes() { return allocated; }

}  // namespace Torvane
