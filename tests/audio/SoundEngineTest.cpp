#include <gtest/gtest.h>

#include <cstring>
#include <numeric>
#include <thread>

#include "audio/EngineSoundEngine.h"
#include "audio/TestBank.h"
#include "base/AllocatedBytes.h"

using namespace Torvane::Audio;
using Torvane::Physics::EngineStateKind;
using Torvane::Physics::SimEvent;
using Torvane::Physics::SimEventType;
using Torvane::Runtime::SimFrame;

namespace {

std::shared_ptr<const AudioBank> CycleBank() {
    static const auto bank = std::make_shared<const AudioBank>(MakeTestBank(TestCycles("v8", 8)));
    return bank;
}

std::shared_ptr<const AudioBank> PopBank() {
    static const auto bank = std::make_shared<const AudioBank>(
        MakeTestBank({TestShot("pop.bang", 4800), TestShot("pop.crack", 2400), TestShot("starter.crank", 4800)}));
    return bank;
}

EngineAudioProfile Eight() {
    EngineAudioProfile profile;
    profile.Id = "eight";
    for (int i = 0; i < 8; i++) profile.Firing.push_back({.Deg = 90.0f * static_cast<float>(i)});
    return profile;
}

/// A driver without a simulation: frames and blocks in turn.
struct Stage {
    EngineSoundEngine Engine{48000};
    SimFrame Frame;
    std::vector<float> Block = std::vector<float>(2 * 800);
    double Energy = 0;  // of the last run
    std::int64_t Allocated = 0;

    explicit Stage(EngineAudioProfile profile = Eight()) {
        Engine.LoadBank(CycleBank());
        Engine.LoadBank(PopBank());
        Engine.SetEngine(std::move(profile));
        Frame.HasState = true;
        Frame.EngineState = EngineStateKind::On;
        Frame.Rpm = 3000;
        Frame.EngineFlow.MapKpa = 95;
        Frame.EngineFlow.ThrottleArea = Frame.EngineFlow.ThrottleCommand = 0.8;
        Frame.EngineFlow.HasAfterfire = true;
        Frame.EngineFlow.ExhaustEgtC = 800;
        Frame.EngineFlow.AfterfireReadiness = 1;
        Frame.Controls.Pops = Frame.Controls.PopsDensity = 100;
        Frame.FixedPhysics.SimTime = 1000;
    }
    void Throttle(double opening) { Frame.EngineFlow.ThrottleArea = Frame.EngineFlow.ThrottleCommand = opening; }
    void Run(double seconds) {
        Energy = 0;
        for (double t = 0; t < seconds; t += 1 / 60.0) {
            Frame.FixedPhysics.SimTime += 1000 / 60.0;
            Engine.PushFrame(Frame);
            const std::int64_t before = Torvane::AllocatedBytes();
            Engine.Render(Block, 2);
            Allocated += Torvane::AllocatedBytes() - before;
            for (const float x : Block) Energy += x * x;
        }
    }
    void Send(SimEvent event) {
        event.SimTime = Frame.FixedPhysics.SimTime;
        Engine.PushEvent(event);
    }
    void Burst(const char* kind, double energy = 1) {
        Send({.Type = SimEventType::Burst, .Model = Torvane::Physics::AfterfireBurstModel{.Energy = energy, .Kind = kind}});
    }
    std::int64_t Pops() const { return Engine.Stats.PopsFired + Engine.Stats.Crackles; }
};

}  // namespace

TEST(SoundEngine, IsSilentUntilThereIsAnEngineToHear) {
    EngineSoundEngine engine(48000);
    EXPECT_THROW(engine.SetEngine(Eight()), std::runtime_error);
    std::vector<float> block(300, 1);
    engine.Render(block, 2);
    for (const float x : block) EXPECT_EQ(x, 0);

    Stage stage;
    stage.Run(1);
    EXPECT_GT(stage.Energy, 100);
    stage.Engine.Enabled = false;
    stage.Run(1);
    stage.Run(1);
    EXPECT_LT(stage.Energy, 1e-6);
}

TEST(SoundEngine, FallsBackToALibraryThatExists) {
    Stage stage;
    EngineAudioProfile profile = Eight();
    profile.Source = "missing";
    profile.Donor = "missing";
    stage.Engine.SetEngine(profile);
    EXPECT_EQ(stage.Engine.Stats.Source, "v8.cycle");
    EngineSoundEngine other(48000);
    other.LoadBank(std::make_shared<const AudioBank>(MakeTestBank({TestCycle("odd", 4, 1000, 1)})));
    other.SetEngine(profile);
    EXPECT_EQ(other.Stats.Source, "odd.cycle");
}

TEST(SoundEngine, KeepsNothingOfABankWithUselessCycles) {
    AudioBank::ClipSource cycle = TestCycle("v8", 8, 1000, 1);
    cycle.Markers.resize(5);
    EngineSoundEngine engine(48000);
    EXPECT_THROW(engine.LoadBank(std::make_shared<const AudioBank>(MakeTestBank({cycle}))), std::invalid_argument);
    EXPECT_TRUE(engine.Banks().empty());
    EXPECT_THROW(engine.SetEngine(Eight()), std::runtime_error);
}

TEST(SoundEngine, AnErrorSilencesOneBlock) {
    Stage stage;
    stage.Run(1);
    int blocks = 0;
    stage.Engine.DebugBlockHook = [&blocks](std::int64_t, const AudioFrameData&) {
        if (++blocks == 2) throw std::runtime_error("test");
    };
    stage.Engine.Render(stage.Block, 2);
    EXPECT_EQ(stage.Engine.Stats.RenderErrors, 1);
    EXPECT_NE(std::strstr(stage.Engine.Stats.LastError.load(), "runtime_error"), nullptr);
    const auto energy = [&](std::size_t from, std::size_t to) {
        double sum = 0;
        for (std::size_t i = from; i < to; i++) sum += stage.Block[i] * stage.Block[i];
        return sum;
    };
    EXPECT_GT(energy(0, 128), 0);
    EXPECT_EQ(energy(128, stage.Block.size()), 0);
    stage.Run(1);
    EXPECT_GT(stage.Energy, 100);
    EXPECT_EQ(stage.Engine.Stats.RenderErrors, 1);
}

TEST(SoundEngine, AllocatesNothingWhileItSounds) {
    EngineAudioProfile profile = Eight();
    profile.Turbo = profile.Supercharged = true;
    profile.TurboCount = 2;
    profile.MaxBoostKpa = 100;
    Stage stage(profile);
    stage.Frame.PhysicsState.BoostKpa = 80;
    stage.Run(0.5);
    stage.Burst("startup");
    stage.Send({.Type = SimEventType::Blowoff, .Energy = 1});
    stage.Send({.Type = SimEventType::Failure});
    stage.Run(0.5);
    stage.Engine.SetEngine(profile);
    stage.Run(0.5);
    EXPECT_GT(stage.Pops(), 0);
    EXPECT_EQ(stage.Engine.Stats.Blowoffs, 0) << "counted by the new voice";
    EXPECT_EQ(stage.Allocated, 0);
}

TEST(SoundEngine, LiftedThrottlePopsOnceAndStops) {
    Stage stage;
    stage.Frame.Rpm = 6000;
    stage.Run(1);
    stage.Throttle(0);
    stage.Burst("upshift");
    stage.Run(0.3);
    EXPECT_EQ(stage.Pops(), 0);
    stage.Burst("lift");
    stage.Run(0.5);
    EXPECT_GT(stage.Pops(), 1);
    stage.Run(2.5);
    const std::int64_t train = stage.Pops();
    stage.Burst("lift");
    stage.Run(1);
    EXPECT_EQ(stage.Pops(), train) << "one train a lift";
    stage.Throttle(1);
    stage.Run(0.2);
    stage.Throttle(0);
    stage.Run(0.1);
    stage.Burst("lift");
    stage.Run(0.3);
    EXPECT_GT(stage.Pops(), train);
    stage.Throttle(1);
    stage.Run(0.2);
    const std::int64_t open = stage.Pops();
    stage.Run(1);
    EXPECT_EQ(stage.Pops(), open) << "an open throttle ends the train";
}

TEST(SoundEngine, AMisfireIsHeard) {
    EngineAudioProfile profile = Eight();
    profile.Firing[2].Bank = 1;  // alone on its bus
    profile.Banks = 2;
    const auto third = [&profile](double burn) {
        Stage stage(profile);
        stage.Frame.Cylinders.resize(8);
        for (auto& cylinder : stage.Frame.Cylinders) cylinder.Burn = 1;
        stage.Frame.Cylinders[2].Burn = burn;
        double energy = 0;
        stage.Engine.DebugEngineTap = [&energy](const auto& buses, int n) {
            for (int i = 0; i < n; i++) energy += buses[1][i] * buses[1][i];
        };
        stage.Run(2);
        return energy;
    };
    EXPECT_LT(third(0.28), 0.25 * third(1)) << "6 dB";
}

TEST(SoundEngine, SomeEnginesNeverPop) {
    EngineAudioProfile diesel = Eight(), tractor = Eight();
    diesel.Diesel = true;
    tractor.Character = "tractor9";
    for (const auto& [profile, pops] : {std::pair{diesel, 100.0}, {tractor, 100.0}, {Eight(), 0.0}}) {
        Stage stage(profile);
        stage.Frame.Controls.Pops = pops;
        stage.Frame.Rpm = 6000;
        stage.Run(0.5);
        for (int i = 0; i < 20; i++) {
            stage.Send({.Type = SimEventType::LimiterCut});
            stage.Run(0.1);
        }
        stage.Throttle(0);
        stage.Burst("lift");
        stage.Burst("downshift");
        stage.Run(1);
        EXPECT_EQ(stage.Engine.Stats.LimiterCuts, 20);
        EXPECT_EQ(stage.Pops(), 0);
        stage.Send({.Type = SimEventType::Failure});
        stage.Run(0.2);
        EXPECT_GT(stage.Pops(), 0) << "a broken engine still bangs";
    }
}

TEST(SoundEngine, DownshiftPopsWhenTheSpeedHasRisen) {
    Stage stage;
    stage.Throttle(0.1);
    stage.Frame.Rpm = 2000;
    stage.Run(0.5);
    stage.Burst("downshift");
    stage.Run(0.2);
    EXPECT_EQ(stage.Pops(), 0);
    stage.Frame.Rpm = 4500;
    stage.Run(0.5);
    EXPECT_GT(stage.Pops(), 1);

    Stage slow;
    slow.Throttle(0);
    slow.Frame.Rpm = 2000;
    slow.Run(0.5);
    slow.Burst("downshift");
    slow.Run(1);
    slow.Frame.Rpm = 4500;
    slow.Run(0.5);
    EXPECT_EQ(slow.Pops(), 0) << "too late";
}

TEST(SoundEngine, LimiterCutsAreHeard) {
    Stage stage;
    stage.Frame.Controls.Pops = 0;
    stage.Run(1);
    EXPECT_TRUE(stage.Engine.Stats.Combustion);
    stage.Frame.EngineFlow.LimiterFuelCut = true;
    stage.Run(0.1);
    EXPECT_EQ(stage.Engine.Stats.LimiterCuts, 1) << "followed through the frames";
    EXPECT_FALSE(stage.Engine.Stats.Combustion);
    stage.Frame.EngineFlow.LimiterFuelCut = false;
    stage.Run(0.2);
    EXPECT_TRUE(stage.Engine.Stats.Combustion);
    stage.Send({.Type = SimEventType::LimiterCut});
    stage.Frame.EngineFlow.LimiterFuelCut = true;
    stage.Run(0.1);
    EXPECT_EQ(stage.Engine.Stats.LimiterCuts, 2) << "an event and its frames are one cut";
}

TEST(SoundEngine, LayersAreHeardApart) {
    EngineAudioProfile turbo = Eight();
    turbo.Turbo = true;
    turbo.TurboCount = 1;
    turbo.MaxBoostKpa = 100;
    enum { Voice, Induction, Accessory, Pop };
    constexpr bool EngineSoundEngine::*Mutes[] = {&EngineSoundEngine::DebugMuteEngine, &EngineSoundEngine::DebugMuteInduction,
                                                  &EngineSoundEngine::DebugMuteAccessories, &EngineSoundEngine::DebugMutePops};
    const auto loudness = [](const Block& block, int n) {
        return std::inner_product(block.begin(), block.begin() + n, block.begin(), 0.0);
    };
    for (int alone = -1; alone < 4; alone++) {
        Stage stage(turbo);
        stage.Frame.EngineFlow.AirKgS = 0.3;
        stage.Frame.PhysicsState.BoostKpa = 80;
        std::array<double, 4> heard{};
        int events = 0;
        for (int layer = 0; layer < 4; layer++) stage.Engine.*Mutes[layer] = layer != alone;
        stage.Engine.DebugEngineTap = [&](const auto& buses, int n) { heard[Voice] += loudness(buses[0], n); };
        stage.Engine.DebugStemTap = [&](const Block&, const Block&, const Block& l, const Block&, int n) {
            heard[Induction] += loudness(l, n);
        };
        stage.Engine.DebugPopOutTap = [&](const Block& pops, int n) { heard[Pop] += loudness(pops, n); };
        stage.Engine.DebugEventHook = [&](const AudioEventData& event, std::int64_t) {
            events += event.Kind == AudioEventKind::Failure;
        };
        stage.Run(0.3);
        stage.Send({.Type = SimEventType::Failure});
        stage.Run(0.5);
        EXPECT_EQ(events, 1);
        for (const int layer : {Voice, Induction, Pop}) EXPECT_EQ(heard[layer] > 0, layer == alone) << layer << " of " << alone;
        EXPECT_EQ(stage.Energy > 1e-9, alone >= 0) << alone;
    }
}

TEST(SoundEngine, LevelsStayInTheirRange) {
    EngineSoundEngine engine(48000);
    engine.SetMasterVolume(3);
    engine.SetPopsLevel(-1);
    EXPECT_EQ(engine.MasterVolume(), 2);
    EXPECT_EQ(engine.PopsLevel(), 0);
}

// The sanitizers watch this one.
TEST(SoundEngine, IsRevoicedWhileItPlays) {
    Stage stage;
    std::atomic<bool> stop = false;
    std::thread audio([&] {
        std::vector<float> block(512);
        while (!stop) stage.Engine.Render(block, 2);
    });
    for (int i = 0; i < 300; i++) {
        stage.Frame.FixedPhysics.SimTime += 1000 / 60.0;
        stage.Engine.PushFrame(stage.Frame);
        if (i % 3 != 0) stage.Engine.SetEngine(Eight());
        if (i % 7 == 0) stage.Engine.SetEngine(Eight());
        stage.Burst("startup");
        stage.Engine.SetMasterVolume(static_cast<float>(i % 3));
        stage.Engine.SetInterior(i % 2 == 0);
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    stop = true;
    audio.join();
    EXPECT_EQ(stage.Engine.Stats.RenderErrors, 0);
}
