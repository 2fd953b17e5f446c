#include "runtime/SimulationHost.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "physics/simulation/Simulation.h"
#include "physics/values/Js.h"
#include "runtime/Fixture.h"

using namespace Torvane;
using namespace Torvane::Runtime;
namespace Js = Physics::Js;

namespace {

struct HostFixture {
    std::shared_ptr<ManualClock> Clock = std::make_shared<ManualClock>(1000);
    SimulationHost Host{Clock, {.UseThread = false, .MaxPendingEvents = 16}};
    std::vector<Physics::SimEvent> Events;
    std::vector<PublishMarker> Markers;

    HostFixture() {
        RuntimeFixture runtime;
        Config = runtime.Bridge.SimulationConfiguration();
        Controls = runtime.Model.ReadControls();
    }
    JsonValue Config, Controls;

    const SimFrame* Take() {
        Events.clear();
        Markers.clear();
        return Host.Acquire(Events, Markers);
    }
    const SimFrame* Turn(double ms = 0) {
        Clock->Advance(ms);
        Host.RunOnce();
        return Take();
    }
};

int SimulationThreads() {
    int count = 0;
    for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
        std::string name;
        std::getline(std::ifstream(task.path() / "comm"), name);
        count += name.starts_with("Torvane.Simul");
    }
    return count;
}

}  // namespace

TEST(SimulationHost, StepsAgainstTheClockAndDropsWhatItCannotCatchUp) {
    HostFixture f;
    EXPECT_EQ(f.Host.Init(f.Config, f.Controls, {}), 1);
    const SimFrame* frame = f.Turn();
    ASSERT_TRUE(frame);
    EXPECT_EQ(frame->Epoch, 1);
    EXPECT_EQ(frame->Sequence, 1);
    EXPECT_EQ(frame->AppliedCommandSeq, 1);
    EXPECT_EQ(frame->Steps, 0);
    frame = f.Turn(50);
    EXPECT_EQ(frame->Steps, 12);
    EXPECT_NEAR(frame->FixedPhysics.SimTime, 1050, 1e-6);
    frame = f.Turn(200);
    EXPECT_EQ(frame->Steps, 24);
    EXPECT_NEAR(frame->DroppedTimeMs, 150, 1e-6);
    EXPECT_EQ(f.Turn(4), nullptr);
    EXPECT_EQ(f.Turn(0.2)->Steps, 25);
}

TEST(SimulationHost, PublishesCommandsAtOnceAndControlsWithTheNextStep) {
    HostFixture f;
    f.Host.Init(f.Config, f.Controls, {});
    f.Turn();
    const std::int64_t controls = f.Host.SetControls(Js::Obj().Set("throttle", 40));
    EXPECT_EQ(f.Turn(), nullptr);
    EXPECT_EQ(f.Turn(5)->AppliedCommandSeq, controls);
    const std::int64_t pause = f.Host.Pause(), command = f.Host.Command(Js::Obj().Set("type", "release-start"));
    const SimFrame* frame = f.Turn(100);
    EXPECT_EQ(frame->AppliedCommandSeq, command);
    EXPECT_EQ(command, pause + 1);
    EXPECT_TRUE(frame->Paused);
    const std::int64_t steps = frame->Steps;
    f.Host.Resume();
    EXPECT_EQ(f.Turn(1000)->Steps, steps);
}

/// Whoever drives the host itself sees into it, and is told what happens when.
TEST(SimulationHost, TellsWhatItDoes) {
    using Log = std::vector<std::string>;
    Log log;
    const auto note = [&log](const char* what, HostMessageType type, std::int64_t seq) {
        log.push_back(what + std::to_string(static_cast<int>(type)) + "/" + std::to_string(seq));
    };
    HostFixture f;
    SimulationHostOptions options{.UseThread = false};
    options.OnPosted = [&](const HostMessage& message) { note("posted ", message.Type, message.Seq); };
    options.OnMessageApplied = [&](HostMessageType type, std::int64_t seq, std::int64_t) { note("applied ", type, seq); };
    options.OnPublished = [&](std::int64_t steps) { log.push_back("published " + std::to_string(steps)); };
    SimulationHost host(f.Clock, options);
    EXPECT_EQ(host.Sim(), nullptr);
    host.Init(f.Config, f.Controls, {});
    host.RunOnce();
    EXPECT_EQ(std::exchange(log, {}), (Log{"posted 0/1", "applied 0/1", "published 0"}));

    host.SetControl("throttle", 40.0);
    host.SetControl("brakeHeld", true);
    host.Pause();
    f.Clock->Advance(10);
    host.RunOnce();
    EXPECT_EQ(log, (Log{"posted 1/2", "posted 1/3", "posted 4/4", "published 2", "applied 1/2", "applied 1/3", "applied 4/4",
                        "published 2"}));
    EXPECT_EQ(host.Sim()->State().Controls.Throttle, 40);
    EXPECT_TRUE(host.Sim()->State().Controls.BrakeHeld);
    EXPECT_EQ(host.Steps(), 2);
    EXPECT_NEAR(host.SimulationTime(), 1000 + 2 * SimulationHost::StepMs, 1e-9);
}

TEST(SimulationHost, AFailureIsPublishedAndOnlyANewSimulationEndsIt) {
    HostFixture f;
    f.Host.Init(f.Config, f.Controls, {});
    f.Host.Command(Js::Obj().Set("type", "nope"));
    const SimFrame* frame = f.Turn();
    EXPECT_TRUE(frame->Failed);
    EXPECT_EQ(frame->FailureMessage, Text("Unknown simulation command: nope"));
    f.Host.Command(Js::Obj().Set("type", "release-start"));
    EXPECT_EQ(f.Turn(100), nullptr);
    f.Host.Init(Js::Obj(), {}, {});  // cannot be built: shown under the new epoch all the same
    frame = f.Turn();
    EXPECT_TRUE(frame->Failed);
    EXPECT_EQ(frame->Epoch, 2);
    f.Host.Init(f.Config, f.Controls, {});
    frame = f.Turn();
    EXPECT_FALSE(frame->Failed);
    EXPECT_EQ(frame->Epoch, 3);
}

TEST(SimulationHost, ACaptureAnswersItsOwnRequestOnce) {
    HostFixture f;
    f.Host.Init(f.Config, f.Controls, {});
    const std::int64_t first = f.Host.RequestStateCapture();
    f.Turn();
    EXPECT_FALSE(f.Host.TakeCapturedState(first + 1));
    EXPECT_TRUE(f.Host.TakeCapturedState(first).IsObject());
    EXPECT_FALSE(f.Host.TakeCapturedState(first));
    f.Host.RequestStateCapture();
    f.Turn();
    f.Host.Init(f.Config, f.Controls, {});
    EXPECT_FALSE(f.Host.TakeCapturedState(1));  // of the simulation before
}

TEST(SimulationHost, KeptFramesStayWholeWhateverIsPublished) {
    HostFixture f;
    f.Host.Init(f.Config, f.Controls, {});
    f.Turn();
    const SimFrame* kept = f.Host.Keep();
    for (int i = 0; i < 8; ++i) {
        const SimFrame* taken = f.Turn(10);
        EXPECT_NE(taken, kept);
        EXPECT_EQ(&f.Host.CurrentFrame(), taken);
        EXPECT_EQ(kept->Sequence, 1);
        EXPECT_EQ(kept->Steps, 0);
    }
}

TEST(SimulationHost, ForgetsTheOldestPublicationsBeyondTheCap) {
    HostFixture f;
    f.Host.Init(f.Config, f.Controls, {});
    for (int i = 0; i < 40; ++i) {
        f.Clock->Advance(5);
        f.Host.RunOnce();
    }
    f.Take();
    EXPECT_EQ(f.Markers.size(), 16u);
    EXPECT_EQ(f.Markers.back().Sequence, 40);
}

TEST(SimulationHost, RunsOnItsOwnThread) {
    HostFixture f;
    auto clock = std::make_shared<StopwatchClock>();
    SimulationHost host(clock);
    std::vector<Physics::SimEvent> events;
    std::vector<PublishMarker> markers;
    host.Init(f.Config, f.Controls, {});
    host.Start();
    host.Start();
    std::int64_t applied = 0, wanted = 0, steps = 0;
    const SimFrame* kept = nullptr;
    const auto latest = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    for (int i = 0; std::chrono::steady_clock::now() < latest && (steps < 60 || applied < wanted); ++i) {
        auto patch = host.RentControlPatch();
        patch->Add(ControlValue::Of("throttle", 1.0 * (i % 100)));
        host.SetControls(std::move(patch));
        if (i < 50) wanted = host.Command(Js::Obj().Set("type", "release-start"));
        events.clear();
        markers.clear();
        const std::int64_t before = kept ? kept->Steps : 0;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        if (kept) {
            EXPECT_EQ(kept->Steps, before);
        }
        if (host.Acquire(events, markers)) {
            kept = host.Keep();
            steps = kept->Steps;
            applied = kept->AppliedCommandSeq;
        }
    }
    EXPECT_GE(steps, 60);
    EXPECT_GE(applied, wanted);
    EXPECT_EQ(SimulationThreads(), 1);
    host.Dispose();
    EXPECT_EQ(host.Pause(), 0);
    EXPECT_THROW(host.Start(), std::logic_error);
}
