#include <gtest/gtest.h>

#include <cstring>

#include "audio/CycleSet.h"
#include "audio/Rng.h"
#include "audio/TestBank.h"

using namespace Torvane::Audio;

namespace {

std::string LoadError(const std::string& bytes) {
    try {
        AudioBank::Load(bytes, "b1");
    } catch (const std::exception& error) {
        return error.what();
    }
    return "";
}

std::string WithInt(std::string bytes, std::size_t at, std::int32_t value) {
    std::memcpy(bytes.data() + at, &value, sizeof value);
    return bytes;
}

}  // namespace

TEST(AudioBank, ReadsWhatItWrote) {
    std::vector<AudioBank::ClipSource> clips = {TestShot("pop.bang", 100), TestShot("other", 0),
                                                TestShot("pop.bang", 50, -0.25f)};
    clips[0].Samples[3] = -0.9f;
    clips[0].Markers = {5, 20, 99};
    const AudioBank bank = MakeTestBank(clips, 44100);
    EXPECT_EQ(bank.SampleRate, 44100);
    EXPECT_EQ(bank.MemoryBytes(), (150u + 8) * 2);
    ASSERT_EQ(bank.Group("pop.bang").size(), 2u);
    EXPECT_EQ(bank.Group("pop.bang")[1], 2);
    EXPECT_FALSE(bank.HasGroup("pop.crack"));
    EXPECT_EQ(bank.Clips[0].Markers, clips[0].Markers);
    EXPECT_EQ(bank.Clips[0].P[ClipParam::Rms], 0.5f);
    const auto level = [&](std::size_t clip, std::size_t i) {
        return bank.Clips[clip].Scale * bank.Samples(bank.Clips[clip])[i];
    };
    for (std::size_t i = 0; i < 100; i++) EXPECT_NEAR(level(0, i), clips[0].Samples[i], 1e-4);
    EXPECT_NEAR(level(2, 49), -0.25f, 1e-4);
    EXPECT_EQ(bank.Data.back(), 0);
}

TEST(AudioBank, RefusesWhatTheFileCannotHold) {
    AudioBank::ClipSource clip = TestShot("g", 100);
    clip.Name = "n";
    clip.Markers = {1, 2};
    const std::string good = AudioBank::Write(48000, "", std::vector{clip});
    ASSERT_EQ(LoadError(good), "");
    std::string magic = good;
    magic[3] = 'C';
    EXPECT_EQ(LoadError(magic), "not an audio bank: b1");
    EXPECT_EQ(LoadError(""), "not an audio bank: b1");
    EXPECT_EQ(LoadError(WithInt(good, 4, 2)), "audio bank b1: version 2 (expected 1)");

    constexpr std::size_t Record = 24;  // after the empty info
    const struct {
        const char* Name;
        std::size_t At;
        std::int32_t Value;
    } cases[] = {{"rate", 8, 0},
                 {"clips", 12, 0x7FFFFFFF},
                 {"no clips", 12, -1},
                 {"samples", 16, 0x7FFFFFFF},
                 {"info", 20, 1 << 30},
                 {"offset", Record + 10, -5},
                 {"length", Record + 14, 101},
                 {"peak", Record + 18, 0x7F800000},
                 {"parameters", Record + 22, 1 << 30},
                 {"markers", Record + 26 + 64, -1},
                 {"marker outside", Record + 34 + 64, 100},
                 {"marker before the last", Record + 34 + 64, 0}};
    for (const auto& c : cases) EXPECT_NE(LoadError(WithInt(good, c.At, c.Value)), "") << c.Name;
    for (std::size_t length = 0; length < good.size(); length += 3) EXPECT_NE(LoadError(good.substr(0, length)), "") << length;
}

TEST(AudioBank, SurvivesBrokenFiles) {
    const std::string good = AudioBank::Write(48000, "info", TestCycles("v8", 8));
    Rng rng(5);
    int loaded = 0;
    for (int round = 0; round < 400; round++) {
        std::string bytes = good.substr(0, 60000);
        bytes.resize(good.size());
        std::copy(good.begin(), good.end(), bytes.begin());
        for (int i = 0; i < 3; i++) bytes[rng.Range(4, 4000)] = static_cast<char>(rng.NextUInt());
        try {
            const AudioBank bank = AudioBank::Load(bytes, "broken");
            for (const auto& [group, clips] : bank.Groups()) CycleSet(bank, group).Pick(LoadClass::On, 3000, rng, -1, 6);
            loaded++;
        } catch (const std::exception&) {
            // Refused, as it should be.
        }
    }
    EXPECT_LT(loaded, 400);
}

TEST(CycleSet, FindsCyclesBySpeedAndLoad) {
    const AudioBank bank = MakeTestBank(TestCycles("v8", 8));
    const CycleSet cycles(bank, "v8.cycle");
    EXPECT_EQ(cycles.FiringsPerCycle, 8);
    Rng rng(1);
    std::int32_t last = -1;
    for (int i = 0; i < 200; i++) {
        const std::int32_t pick = cycles.Pick(LoadClass::On, 2000, rng, last, 6);
        EXPECT_NE(pick, last);
        EXPECT_NEAR(std::log(cycles.Cycles[pick].Rpm / 2000), 0, 0.45);
        EXPECT_EQ(bank.Clips[pick].P[ClipParam::Load], 1);
        last = pick;
    }
    EXPECT_LT(cycles.Cycles[cycles.Pick(LoadClass::Off, 10, rng, -1, 6)].Rpm, 1100) << "below all speeds";
    EXPECT_GT(cycles.Cycles[cycles.Pick(LoadClass::Off, 1e6f, rng, -1, 6)].Rpm, 3000) << "above all speeds";
}

TEST(CycleSet, TakesAnotherLoadWhereOneIsMissing) {
    const AudioBank bank = MakeTestBank({TestCycle("x", 4, 1000, 0.5f), TestCycle("x", 4, 8000, 1)});
    const CycleSet cycles(bank, "x.cycle");
    Rng rng(1);
    EXPECT_EQ(cycles.Pick(LoadClass::Off, 900, rng, 0, 6), 0) << "the only one may repeat";
    EXPECT_EQ(cycles.Pick(LoadClass::On, 1100, rng, -1, 6), 0);
    EXPECT_EQ(cycles.Pick(LoadClass::On, 7000, rng, -1, 6), 1);
    EXPECT_THROW(CycleSet(bank, "y.cycle"), std::invalid_argument);
}

TEST(CycleSet, BringsFiringsToOneLevel) {
    AudioBank::ClipSource clip{.Name = "steps", .Group = "x.cycle", .Samples = std::vector<float>(600, 0.25f), .Markers = {}};
    for (int i = 0; i < 6; i++) clip.Markers.push_back(50 + 100 * i);
    std::fill(clip.Samples.begin() + 200, clip.Samples.begin() + 300, 0.5f);  // the second of four firings
    clip.P = {1000, 1, 0.3f, 0, 0, 0, 4};
    const AudioBank bank = MakeTestBank({clip});
    const std::vector<float> norm = CycleSet(bank, "x.cycle").Cycles[0].FiringNorm;
    ASSERT_EQ(norm.size(), 4u);
    EXPECT_NEAR(norm[1], 0.625f, 0.01f);
    for (const int quiet : {0, 2, 3}) EXPECT_NEAR(norm[quiet], 1.25f, 0.01f);
}
