#pragma once

#if defined(__SSE2__)
#include <xmmintrin.h>
#elif defined(__aarch64__)
#include <cstdint>
#endif

namespace Torvane {

/// While it lives, this thread takes numbers too small to hear as zero; fading filters would be many times slower.
class DenormalsOff {
public:
#if defined(__SSE2__)
    DenormalsOff() { _mm_setcsr(_before | 0x8040); }
    ~DenormalsOff() { _mm_setcsr(_before); }

private:
    const unsigned _before = _mm_getcsr();
#elif defined(__aarch64__)
    DenormalsOff() {
        asm volatile("mrs %0, fpcr" : "=r"(_before));
        asm volatile("msr fpcr, %0" : : "r"(_before | std::uint64_t{1} << 24));
    }
    ~DenormalsOff() { asm volatile("msr fpcr, %0" : : "r"(_before)); }

private:
    std::uint64_t _before;
#endif
};

}  // namespace Torvane
