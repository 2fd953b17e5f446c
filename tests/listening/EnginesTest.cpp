// What the engines of the app sound like, measured.
#include <gtest/gtest.h>

#include "audio/AudioBenchmark.h"
#include "listening/Measures.h"
#include "listening/Recording.h"
#include "platform/system/Folders.h"
#include "tuning/TestTune.h"

using namespace Torvane;
using Listening::Recording;

namespace {

std::unique_ptr<Recording> Record(const char* engine) {
    Tuning::TuningModel model = Tuning::DefaultTune(engine);
    return std::make_unique<Recording>((Platform::Folders::Data() / "banks").string(), model.Configuration(),
                                       model.ReadControls());
}

/// The last two seconds.
struct Steady {
    std::vector<float> L, R, Mono;

    explicit Steady(const Recording& recording) {
        const Listening::Sound& sound = recording.Heard();
        L.assign(sound.L.end() - 2 * sound.Rate, sound.L.end());
        R.assign(sound.R.end() - 2 * sound.Rate, sound.R.end());
        const std::vector<float> mono = sound.Mono();
        Mono.assign(mono.end() - 2 * sound.Rate, mono.end());
    }
};

}  // namespace

TEST(Engines, SoundLikeThemselves) {
    constexpr double Any = 1;
    const struct {
        const char* Engine;
        double IdleRpm, FullRpm;
        std::vector<double> Orders;              // one of them is the strongest at full load
        double LeastIdleBurble, MostFullBurble;  // between the firings
        double OnLines;                          // at full load
    } engines[] = {{"ls3", 700, 3000, {8, 4, 2.5}, 0.6, Any, 0.8}, {"f8", 900, 5000, {4}, 0, 0.2, 0.65},
                   {"f20c", 800, 6000, {2, 4}, 0, 0.15, 0.65},     {"supra2jz", 750, 4000, {3}, 0, 0.2, 0.65},
                   {"nsx", 800, 4500, {3}, 0, 0.5, 0.65},          {"v10", 900, 6000, {5, 2.5}, 0.3, Any, 0.7},
                   {"v12", 900, 8000, {6}, 0, 0.2, 0.7},           {"rotary", 950, 6000, {2, 4}, 0, 0.15, 0.45},
                   {"cummins67", 700, 1900, {3}, 0, 0.15, 0.7},    {"cbr1000", 1200, 10000, {2, 4}, 0, 0.15, 0.6}};
    for (const auto& e : engines) {
        SCOPED_TRACE(e.Engine);
        const std::unique_ptr<Recording> recording = Record(e.Engine);
        recording->Play("start");
        const auto hold = [&](double rpm, const char* load) {
            recording->Play("brake:" + std::to_string(rpm) + ":" + load + ":4");
            return Steady(*recording);
        };
        const Steady idle = hold(e.IdleRpm, "0"), full = hold(e.FullRpm, "100");
        const double firings = recording->FiringsPerTurn();
        const auto idleOrders = Listening::MeasureOrders({idle.Mono, Recording::Rate}, e.IdleRpm, firings);
        EXPECT_GT(idleOrders.OffFiring, e.LeastIdleBurble);
        EXPECT_NEAR(Listening::Lufs(idle.L, idle.R, Recording::Rate), -19, 1);
        EXPECT_LT(Listening::CrestDb(idle.L), 16);

        const Listening::Spectrum spectrum(full.Mono, Recording::Rate);
        const auto orders = Listening::MeasureOrders(spectrum, e.FullRpm, firings);
        EXPECT_GT(orders.OnLines, e.OnLines);
        EXPECT_LT(orders.OffFiring, e.MostFullBurble);
        const double strongest = spectrum.Strongest(40, 6000) / (e.FullRpm / 60);
        EXPECT_TRUE(std::ranges::any_of(e.Orders, [&](double order) { return std::fabs(strongest / order - 1) < 0.01; }))
            << "strongest order " << strongest;
        EXPECT_NEAR(Listening::Lufs(full.L, full.R, Recording::Rate), -14, 1.6);
        EXPECT_LT(Listening::CrestDb(full.L), 15);
        EXPECT_EQ(recording->Engine().Stats.RenderErrors, 0);
    }
}

TEST(Engines, AllHaveAVoice) {
    Tuning::TuningModel model = Tuning::DefaultTune();
    const std::unique_ptr<Recording> recording = Record("v8");
    for (const Text& id : Tuning::DeliveredCatalog().EngineIds) {
        if (id != model.State.EngineType) model.SelectEngine(id);
        ASSERT_NO_THROW(recording->Engine().SetEngine(Audio::EngineAudioProfile::FromConfig(model.Configuration()))) << id.View();
        EXPECT_EQ(recording->Engine().Stats.Engine, id);
    }
    for (const auto& [id, source] : {std::pair{"rotary", "i4.cycle"}, {"v12", "v10.cycle"}, {"tractor1", "diesel.cycle"}})
        EXPECT_EQ(Record(id)->Engine().Stats.Source, source);
}

TEST(Engines, RunFromStartToStop) {
    const std::unique_ptr<Recording> recording = Record("ls3");
    const Audio::AudioStats& stats = recording->Engine().Stats;
    recording->Play("start");
    EXPECT_TRUE(stats.Combustion);
    recording->Play("full:3");
    EXPECT_GT(stats.LimiterCuts, 0);
    recording->Play("lift:2.5");
    const std::int64_t pops = stats.PopsFired + stats.Crackles;
    EXPECT_GT(pops, 0);
    recording->Play("idle:2");
    EXPECT_EQ(stats.PopsFired + stats.Crackles, pops) << "the train is over";
    recording->Play("stop");
    recording->Play("idle:3");
    EXPECT_LT(Listening::Lufs(Steady(*recording).L, Steady(*recording).R, Recording::Rate), -60);
}

TEST(AudioBenchmark, CountsBlocksAndAllocations) {
    const std::unique_ptr<Recording> recording = Record("v12");
    Audio::EngineSoundEngine engine(Recording::Rate);
    for (const auto& bank : recording->Engine().Banks()) engine.LoadBank(bank);
    Tuning::TuningModel model = Tuning::DefaultTune("v12");
    const auto run = [&](double seconds) {
        return Audio::AudioBenchmark::Run(engine, model.Configuration(), model.ReadControls(), seconds, 1024, 2);
    };
    const Audio::AudioBenchmark::Result nothing = run(0), some = run(4);
    EXPECT_EQ(nothing.Blocks, 0);
    EXPECT_EQ(nothing.CpuPercent(), 0);
    EXPECT_NEAR(some.Blocks, 2.5 * 48000 / 1024, 1);
    EXPECT_EQ(some.Allocated, 0);
    EXPECT_GT(some.RenderMs, 0);
    const Audio::AudioBenchmark::Result told = {.Engine = "v8",
                                                .AudioSeconds = 10,
                                                .RenderMs = 250,
                                                .PeakBlockMs = 1.5,
                                                .Blocks = 500,
                                                .SampleRate = 48000,
                                                .BlockSize = 960,
                                                .Allocated = 0};
    EXPECT_EQ(
        told.ToString(),
        "v8: 2.50% of one core (0.500 ms mean / 1.500 ms peak per 960-frame block at 48000 Hz, 10 s audio, 0 B allocated in "
        "render)");
}

// Whatever the driver does, nothing breaks out.
TEST(Engines, SurviveRandomDriving) {
    constexpr int Actions = 12;
    Audio::Rng rng(11);
    for (const char* engine : {"v8", "hellcat", "w16", "tractor1", "ninjaH2"}) {
        const std::unique_ptr<Recording> recording = Record(engine);
        Audio::EngineSoundEngine& sound = recording->Engine();
        recording->Play("start");
        for (int i = 0; i < Actions; i++) {
            sound.SetInterior(rng.Next() < 0.5f);
            sound.SetPhoneSpeaker(rng.Next() < 0.5f);
            sound.SetMasterVolume(rng.Range(0.0f, 2.0f));
            sound.SetPopsLevel(rng.Range(0.0f, 2.0f));
            sound.SetInductionLevel(rng.Range(0.0f, 2.0f));
            const std::array<const char*, 8> words = {"full:1", "lift:0.5", "half:0.4", "gear:2",
                                                      "gear:3", "gear:0",   "blip",     "stop"};
            recording->Play(words[rng.Range(0, words.size())]);
            if (!sound.Stats.Combustion) recording->Play("start");
        }
        for (const float x : recording->Heard().L) ASSERT_LE(std::fabs(x), sound.Master().Ceiling) << engine;
        for (const float x : recording->Heard().R) ASSERT_LE(std::fabs(x), sound.Master().Ceiling) << engine;
        EXPECT_EQ(sound.Stats.RenderErrors, 0) << engine;
    }
}
