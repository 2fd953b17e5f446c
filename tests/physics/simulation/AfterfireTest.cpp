#include <gtest/gtest.h>

#include "physics/simulation/TestBench.h"

namespace Torvane::Physics {
namespace {

/// The driver lifted at 0 ms; the hot exhaust holds fuel and air.
TEST(Afterfire, NeedsHeatAirAndFuel) {
    const struct {
        const char* Case;
        double ManifoldC, Oxygen, FuelMg, Pops, Ms;
        std::size_t Bursts;
    } cases[] = {{"ready", 700, 0.15, 5, 50, 95, 1},   {"just asked for", 700, 0.15, 5, 50, 94, 0},
                 {"cold", 380, 0.15, 5, 50, 95, 0},    {"no air", 700, 0.01, 5, 50, 95, 0},
                 {"no fuel", 700, 0.15, 0, 50, 95, 0}, {"switched off", 700, 0.15, 5, 0, 95, 0}};
    for (const auto& [name, manifold, oxygen, fuel, pops, ms, bursts] : cases) {
        TestBench car;
        car.State.Controls.Pops = pops;
        EXPECT_TRUE(car.Afterfire.Request(Text("lift"), 1));
        AfterfireStateData& exhaust = car.State.AfterfireState;
        exhaust.ManifoldC = manifold;
        exhaust.Oxygen = oxygen;
        exhaust.ResidualFuelMg = fuel;
        car.At(ms);
        car.Afterfire.Update(TestCar::Dt, car.Cylinders.All(), car.State.EngineFlow);
        EXPECT_EQ(car.Happened().size(), bursts) << name;
        EXPECT_EQ(exhaust.Waves.size(), bursts) << name;
    }
}

TEST(Afterfire, ANewReasonTakesOver) {
    TestBench car;
    const AfterfireStateData& exhaust = car.State.AfterfireState;
    const auto ask = [&](double ms, const char* kind) {
        car.At(ms);
        car.Afterfire.Request(Text(kind), 0.5);
        return std::pair(exhaust.PendingIssuedAt, exhaust.PendingUntil);
    };
    EXPECT_EQ(ask(1000, "lift"), std::pair(1000.0, 1700.0));
    EXPECT_EQ(ask(1200, "lift"), std::pair(1000.0, 1900.0));
    EXPECT_EQ(ask(1300, "downshift"), std::pair(1300.0, 1900.0));
}

TEST(Afterfire, WavesLightTheTailPipeOnce) {
    TestBench car;
    car.State.AfterfireState.Waves = {{.Duration = 0.2, .Energy = 1, .Oxygen = 0.15, .LayoutKind = Text("race")}};
    const auto flameAt = [&](double seconds) {
        car.State.VisualTime = seconds;
        car.State.AfterfireState.Flame = 0;
        car.Afterfire.Update(TestCar::Dt, car.Cylinders.All(), car.State.EngineFlow);
        return car.State.AfterfireState.Flame > 0.9;
    };
    EXPECT_FALSE(flameAt(0.15));
    EXPECT_TRUE(flameAt(0.16));
    EXPECT_FALSE(flameAt(0.17));
    EXPECT_EQ(car.State.AfterfireState.Waves.size(), 1u);
    flameAt(0.26);
    EXPECT_TRUE(car.State.AfterfireState.Waves.empty());
}

/// The engine idles at 850 rpm and flares to 1,300 rpm when it catches.
TEST(StartupAfterfire, PopsOnlyAfterARealFlare) {
    const struct {
        double FlareRpm, Ms;
        bool Pops;
    } cases[] = {{1170, 400, false}, {1300, 57, false}, {1300, 400, true}, {1300, 900, false}};
    for (const auto& [flare, ms, pops] : cases) {
        TestBench car;
        StartupAfterfire startup(car.Config, car.State, car.State.StartupAfterfire, car.Afterfire);
        car.State.EngineState = EngineStateKind::Catching;
        for (const auto& [at, rpm] : {std::pair(0.0, flare), std::pair(0.0, flare - 100), std::pair(ms, flare - 110)}) {
            car.At(at);
            car.State.Rpm = rpm;
            startup.Update(false);
        }
        EXPECT_EQ(car.State.AfterfireState.PendingKind == "startup", pops) << flare << " " << ms;
    }
}

TEST(BlowOffValve, IsNotHeardInARow) {
    for (const auto& [reason, heard] : std::initializer_list<std::pair<const char*, std::size_t>>{{"shift", 2}, {"lift", 1}}) {
        TestBench car;
        for (const double ms : {1000, 1080}) {
            car.At(ms);
            car.BlowOff.Open(0.5, reason);
        }
        EXPECT_EQ(car.Happened().size(), heard) << reason;
    }
}

}  // namespace
}  // namespace Torvane::Physics
