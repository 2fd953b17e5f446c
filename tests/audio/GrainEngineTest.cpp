#include <gtest/gtest.h>

#include "audio/GrainEngine.h"
#include "audio/TestBank.h"
#include "physics/values/JsonText.h"

using namespace Torvane::Audio;

namespace {

struct Voice {
    AudioBank Bank = MakeTestBank(TestCycles("v8", 8));
    CycleSet Cycles{Bank, "v8.cycle"};
    EngineAudioProfile Profile;
    GrainEngine Grain;
    std::array<Block, GrainEngine::Buses> Buses;

    explicit Voice(EngineAudioProfile profile) : Profile(std::move(profile)), Grain(48000, Cycles, Profile, nullptr) {}

    // The samples of each bus, one after the other.
    std::array<std::vector<float>, GrainEngine::Buses> Render(float rpm, int blocks) {
        std::array<std::vector<float>, GrainEngine::Buses> heard;
        Grain.Rpm = rpm;
        for (int i = 0; i < blocks; i++) {
            for (Block& bus : Buses) bus.fill(0);
            Grain.Render(Buses, SubBlock, rpm);
            for (std::size_t b = 0; b < heard.size(); b++) heard[b].insert(heard[b].end(), Buses[b].begin(), Buses[b].end());
        }
        return heard;
    }
};

EngineAudioProfile Engine(const char* profile) {
    return EngineAudioProfile::FromConfig(
        Torvane::Physics::JsonReader::Parse(std::string(R"({"profile": )") + profile + "}", false));
}

double Energy(const std::vector<float>& samples) {
    double sum = 0;
    for (const float x : samples) sum += x * x;
    return sum;
}

}  // namespace

TEST(GrainEngine, FiresOnTheCrank) {
    Voice voice(Engine(R"({"cylinders": 4})"));
    std::vector<int> at;
    int block = 0;
    voice.Grain.OnFiring = [&](int sample) { at.push_back(block * SubBlock + sample); };
    voice.Grain.Rpm = 6000;
    for (; block < 75; block++) voice.Grain.Render(voice.Buses, SubBlock, 6000);
    ASSERT_EQ(at.size(), 21u);
    for (std::size_t i = 1; i < at.size(); i++) EXPECT_NEAR(at[i] - at[i - 1], 240, 1);
}

TEST(GrainEngine, SoundsWithEachFiringAndOnItsBank) {
    Voice voice(Engine(R"({"cylinders": 8, "layout": "v", "firing": [{"deg": 0, "bankIndex": 0}, {"deg": 90, "bankIndex": 1},
        {"deg": 180, "bankIndex": 1}, {"deg": 270, "bankIndex": 0}, {"deg": 360, "bankIndex": 1}, {"deg": 450, "bankIndex": 0},
        {"deg": 540, "bankIndex": 0}, {"deg": 630, "bankIndex": 1}]})"));
    voice.Grain.Load = 1;
    const auto heard = voice.Render(3000, 750);
    EXPECT_NEAR(Energy(heard[0]) / Energy(heard[1]), 1, 0.15);
    EXPECT_EQ(Energy(heard[2]), 0);
    // Level 1 is the level of the cycles, whatever they were recorded at.
    std::vector<float> sum(heard[0].size());
    for (std::size_t i = 0; i < sum.size(); i++) sum[i] = heard[0][i] + heard[1][i];
    EXPECT_NEAR(std::sqrt(Energy(sum) / static_cast<double>(sum.size())), 1, 0.2);
    // The pulses come 240 samples apart.
    double near = 0, between = 0;
    for (std::size_t i = 0; i + 240 < sum.size(); i++) {
        near += sum[i] * sum[i + 240];
        between += sum[i] * sum[i + 120];
    }
    EXPECT_GT(near, 0.6 * Energy(sum));
    EXPECT_LT(between, 0.3 * near);
}

TEST(GrainEngine, StopsAtOnceAndNeverReadsOutside) {
    Voice voice(Engine(R"({"cylinders": 16, "firing": [{"deg": 0}, {"deg": 0}, {"deg": 0}, {"deg": 0.0001}, {"deg": 700}]})"));
    for (const float rpm : {20.0f, 300.0f, 9000.0f, 40000.0f})
        for (const auto& bus : voice.Render(rpm, 200))
            for (const float x : bus) ASSERT_LT(std::fabs(x), 1000);
    EXPECT_GT(voice.Grain.ActiveGrains(), 0);
    const auto silent = voice.Render(0, 1);
    EXPECT_EQ(Energy(silent[0]), 0);
    EXPECT_EQ(voice.Grain.ActiveGrains(), 0);
}
