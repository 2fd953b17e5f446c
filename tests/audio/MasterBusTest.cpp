#include <gtest/gtest.h>

#include "audio/MasterBus.h"
#include "base/Angles.h"

using namespace Torvane::Audio;

namespace {

struct Output {
    std::vector<float> Samples;  // of the left channel
    float Peak = 0, LimiterDb = 0;
};

// A second of a tone, as loud as the intent wants it after some seconds.
Output Play(MasterBus& bus, double amplitude, double hz, double seconds, int channels = 2) {
    Output out;
    std::vector<float> block(static_cast<std::size_t>(SubBlock) * channels);
    for (int at = 0; at < seconds * 48000; at += SubBlock) {
        bus.Clear();
        for (int i = 0; i < SubBlock; i++)
            bus.L[i] = bus.R[i] = static_cast<float>(amplitude * std::sin(Torvane::Tau * hz * (at + i) / 48000));
        bus.Finish(block.data(), SubBlock, channels);
        for (int i = 0; i < SubBlock; i++) out.Samples.push_back(block[static_cast<std::size_t>(i) * channels]);
        out.Peak = std::max(out.Peak, bus.PeakOut);
        out.LimiterDb = std::min(out.LimiterDb, bus.LimiterReductionDb);
    }
    return out;
}

double LevelDb(const std::vector<float>& samples) {
    double sum = 0;
    for (std::size_t i = samples.size() / 2; i < samples.size(); i++) sum += samples[i] * samples[i];
    return 10 * std::log10(sum / (static_cast<double>(samples.size()) / 2));
}

}  // namespace

TEST(LoudnessControl, ReducesWithASoftKnee) {
    EXPECT_NEAR(GainReduction(10, 3, 6), -6.667, 0.001);
    EXPECT_NEAR(GainReduction(0, 3, 6), -0.5, 0.001);
    EXPECT_EQ(GainReduction(-4, 3, 6), 0);
}

TEST(MasterBus, BringsQuietAndLoudEnginesToOneLoudness) {
    MasterBus quiet(48000), loud(48000);
    quiet.Loudness.LevelIntentDb = loud.Loudness.LevelIntentDb = 1;
    const double a = LevelDb(Play(quiet, 0.05, 1000, 8).Samples), b = LevelDb(Play(loud, 0.2, 1000, 8).Samples);
    EXPECT_NEAR(a, b, 1);
    MasterBus idle(48000);
    EXPECT_NEAR(b - LevelDb(Play(idle, 0.1, 1000, 8).Samples), 6.2, 2) << "idle is quieter";
}

TEST(MasterBus, NeverLeavesItsCeiling) {
    for (const bool phone : {false, true}) {
        MasterBus bus(48000);
        bus.PhoneSpeaker = phone;
        Play(bus, 0, 0, 1);
        const Output out = Play(bus, 50, 3000, 0.5);
        EXPECT_LE(out.Peak, phone ? 0.81f : bus.Ceiling);
        EXPECT_GT(out.Peak, 0.5f);
        EXPECT_LT(out.LimiterDb, -6);
    }
}

TEST(MasterBus, SurvivesBrokenLayers) {
    MasterBus bus(48000);
    std::array<float, 2 * SubBlock> block;
    bus.Clear();
    bus.DL[3] = std::numeric_limits<float>::quiet_NaN();
    bus.DR[4] = 1e30f;
    bus.PL[5] = std::numeric_limits<float>::infinity();
    bus.L[6] = std::numeric_limits<float>::quiet_NaN();
    bus.Finish(block.data(), SubBlock, 2);
    for (int i = 0; i < 100; i++) {
        bus.Clear();
        bus.L.fill(i % 2 == 0 ? 0.1f : -0.1f);
        bus.Finish(block.data(), SubBlock, 2);
        for (const float x : block) ASSERT_TRUE(std::isfinite(x));
    }
    EXPECT_GT(bus.PeakOut, 0.01f);
}

TEST(MasterBus, ServesEveryNumberOfChannels) {
    const auto play = [](int channels) {
        MasterBus bus(48000);
        std::vector<float> block(static_cast<std::size_t>(SubBlock) * channels, 9);
        for (int n = 0; n < 3; n++) {
            bus.Clear();
            bus.PL.fill(0.5f);
            bus.PR.fill(0.25f);
            bus.Finish(block.data(), SubBlock, channels);
        }
        block.resize(channels);
        return block;
    };
    const std::vector<float> stereo = play(2);
    EXPECT_GT(stereo[0], 1.5f * stereo[1]);
    EXPECT_FLOAT_EQ(play(1)[0], (stereo[0] + stereo[1]) / 2);
    EXPECT_EQ(play(4), (std::vector<float>{stereo[0], stereo[1], 0, 0}));
}

TEST(MasterBus, MakesRoomWithoutAStep) {
    MasterBus bus(48000);
    const auto mix = [&bus](float duckDb) {
        bus.Clear();
        bus.EngineBus[0].fill(0.1f);
        bus.MixEngine(SubBlock, duckDb, 1, 0);
    };
    for (int i = 0; i < 500; i++) mix(0);
    const float before = bus.L.back();
    mix(-20);
    EXPECT_NEAR(bus.L.front() / before, 1, 0.02);
    EXPECT_NEAR(bus.L.back() / before, 0.1, 0.001);
}

TEST(MasterBus, SpreadsTheBanksAndDarkensWithoutLoad) {
    MasterBus bus(48000);
    EngineAudioProfile profile;
    profile.Banks = 2;
    bus.Configure(profile);
    const auto mix = [&bus](float load) {
        double left = 0, right = 0;
        for (int n = 0; n < 200; n++) {
            bus.Clear();
            for (int i = 0; i < SubBlock; i++) bus.EngineBus[0][i] = i % 8 < 4 ? 1 : -1;  // 6 kHz
            bus.MixEngine(SubBlock, 0, load, 0.8f);
            for (int i = 0; i < SubBlock; i++) {
                left += bus.L[i] * bus.L[i];
                right += bus.R[i] * bus.R[i];
            }
        }
        EXPECT_NEAR(left / right, 0.65 / 0.35, 0.01);
        return left;
    };
    EXPECT_GT(mix(1), 3 * mix(0));
}
