#include <gtest/gtest.h>

#include <cstdlib>
#include <new>

#include "physics/simulation/TestCar.h"

namespace {

std::size_t allocations = 0;

}  // namespace

// Not inlined, as the compiler takes malloc and delete for a mismatch.
[[gnu::noinline]] void* operator new(std::size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    ++allocations;
    return std::malloc(size);
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

namespace Torvane::Physics {
namespace {

/// Driven in gear at the limiter, wearing, with pops, shifts and alerts that have all happened before.
TEST(Steady, StepsAllocateNothing) {
    TestCar car(TestConfig().Set("lifetimeSimulationEnabled", true));
    car.Start();
    const JsonValue up = Json(R"({"type": "shift", "delta": 1})");
    const auto drive = [&](double seconds) {
        for (int i = 0; i < seconds * 240; ++i) {
            car.Sim.Step(TestCar::Dt);
            car.Events.clear();
            car.Sim.DrainEvents(car.Events);
        }
    };
    car.Sim.Command(up);
    car.Set(R"({"throttle": 100})");
    drive(8);
    car.Sim.Command(up);
    car.Set(R"({"throttle": 0})");
    drive(1);
    car.Set(R"({"throttle": 80})");
    drive(1);

    const std::size_t before = allocations;
    drive(10);
    EXPECT_EQ(allocations - before, 0u);
    EXPECT_GT(car.Sim.Rpm(), 3000);
    EXPECT_GT(before, 0u);
}

}  // namespace
}  // namespace Torvane::Physics
