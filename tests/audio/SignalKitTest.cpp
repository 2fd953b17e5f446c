#include <gtest/gtest.h>

#include <functional>

#include "audio/DelayLine.h"
#include "audio/Filters.h"
#include "audio/Rng.h"
#include "base/Angles.h"

using namespace Torvane::Audio;

namespace {

// How loud a filter lets a tone through, in dB.
template <class Process>
double ResponseDb(double hz, Process process) {
    double in = 0, out = 0;
    for (int i = 0; i < 48000; i++) {
        const auto x = static_cast<float>(std::sin(Torvane::Tau * hz * i / 48000));
        const double y = process(x);
        if (i < 24000) continue;
        in += x * x;
        out += y * y;
    }
    return 10 * std::log10(out / in);
}

}  // namespace

TEST(Rng, RepeatsAndStaysInItsRange) {
    EXPECT_EQ(Rng(1).NextUInt(), 270369u);
    EXPECT_EQ(Rng(0).NextUInt(), Rng(0x9E3779B9).NextUInt());
    Rng rng(7), twin(7);
    EXPECT_EQ(rng.Range(5, 5), 5);
    EXPECT_EQ(rng.NextUInt(), twin.NextUInt()) << "no choice draws nothing";
    double sum = 0, squares = 0;
    for (int i = 0; i < 100000; i++) {
        const double x = rng.Gauss();
        sum += x;
        squares += x * x;
    }
    EXPECT_NEAR(sum / 100000, 0, 0.02);
    EXPECT_NEAR(squares / 100000, 1, 0.02);
}

TEST(Biquad, FiltersAsDesigned) {
    struct Case {
        const char* Name;
        std::function<void(Biquad&)> Design;
        double Hz, Db;
    };
    for (const Case& c :
         std::initializer_list<Case>{{"lowpass below", [](Biquad& f) { f.SetLowpass(48000, 1000, 0.707f); }, 100, 0},
                                     {"lowpass corner", [](Biquad& f) { f.SetLowpass(48000, 1000, 0.707f); }, 1000, -3},
                                     {"lowpass above", [](Biquad& f) { f.SetLowpass(48000, 1000, 0.707f); }, 4000, -24.3},
                                     {"highpass corner", [](Biquad& f) { f.SetHighpass(48000, 1000, 0.707f); }, 1000, -3},
                                     {"highpass below", [](Biquad& f) { f.SetHighpass(48000, 1000, 0.707f); }, 250, -24.1},
                                     {"bandpass", [](Biquad& f) { f.SetBandpass(48000, 1000, 3); }, 1000, 0},
                                     {"peak", [](Biquad& f) { f.SetPeak(48000, 1000, 1, 6); }, 1000, 6},
                                     {"peak aside", [](Biquad& f) { f.SetPeak(48000, 1000, 4, 6); }, 100, 0},
                                     {"low shelf", [](Biquad& f) { f.SetLowShelf(48000, 1000, -5, 1); }, 50, -5},
                                     {"low shelf above", [](Biquad& f) { f.SetLowShelf(48000, 1000, -5, 1); }, 15000, 0},
                                     {"high shelf", [](Biquad& f) { f.SetHighShelf(48000, 1000, 4, 1); }, 15000, 4},
                                     {"high shelf below", [](Biquad& f) { f.SetHighShelf(48000, 1000, 4, 1); }, 50, 0}}) {
        Biquad filter;
        c.Design(filter);
        EXPECT_NEAR(ResponseDb(c.Hz, [&](float x) { return filter.Process(x); }), c.Db, 0.3) << c.Name;
    }
}

TEST(Svf, SplitsIntoBands) {
    Svf low(48000, 1000, 0.707f), band(48000, 1000, 3), high(48000, 1000, 0.707f);
    EXPECT_NEAR(ResponseDb(100, [&](float x) { return low.Low(x); }), 0, 0.1);
    EXPECT_NEAR(ResponseDb(1000, [&](float x) { return band.Band(x); }), 20 * std::log10(3), 0.1);
    EXPECT_NEAR(ResponseDb(250, [&](float x) { return high.High(x); }), -24, 0.3);
}

TEST(Filters, ForgetBrokenAndVanishingStates) {
    Svf svf(48000, 500, 1);
    svf.Low(std::numeric_limits<float>::quiet_NaN());
    svf.Sanitize();
    EXPECT_EQ(svf.Low(0), 0);
    Biquad biquad;
    biquad.SetLowpass(48000, 500, 1);
    biquad.Process(1e-24f);
    biquad.Sanitize();
    EXPECT_EQ(biquad.Process(0), 0);
}

TEST(ReadClip, FadesIntoSilenceAtBothEnds) {
    const std::vector<std::int16_t> samples = {9, 9, 9, 1, 2, 3, 4, 5, 9, 9, 9};  // the clip is 1 to 5
    const std::int16_t* clip = samples.data() + 3;
    EXPECT_FLOAT_EQ(AudioMath::ReadClip(clip, 5, 1.5), 2.5f);
    EXPECT_FLOAT_EQ(AudioMath::ReadClip(clip, 5, 0), 1);
    EXPECT_LT(std::fabs(AudioMath::ReadClip(clip, 5, -1.5)), 0.2f);
    EXPECT_LT(std::fabs(AudioMath::ReadClip(clip, 5, 5.5)), 1);
    for (const double outside : {-2.5, 6.5, -1e300, 1e300, std::nan("")}) EXPECT_EQ(AudioMath::ReadClip(clip, 5, outside), 0);
}

TEST(DelayLine, ReadsBetweenItsSamples) {
    DelayLine line(100);
    EXPECT_EQ(line.Capacity(), 124u);
    for (int i = 1; i <= 300; i++) line.Write(static_cast<float>(i));
    EXPECT_FLOAT_EQ(line.Read(0), 300);
    EXPECT_FLOAT_EQ(line.Read(1), 300);
    EXPECT_FLOAT_EQ(line.Read(10.25f), 290.75f);
    EXPECT_FLOAT_EQ(line.Read(1000), 300 - 123);
}
