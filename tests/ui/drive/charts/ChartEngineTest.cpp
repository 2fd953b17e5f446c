#include "ui/drive/charts/ChartEngine.h"

#include <gtest/gtest.h>

#include "ui/drive/charts/OrderSpectrum.h"
#include "ui/session/DriveFixture.h"

namespace Torvane::UI {

namespace {

/// "L1 L2|R5" for lists of entries.
std::string Labels(const ChartEngine& engine, const std::vector<std::vector<int>>& lists) {
    std::string text;
    for (const std::vector<int>& list : lists) {
        if (!text.empty()) text += "|";
        for (const int entry : list)
            text += (text.empty() || text.back() == '|' ? "" : " ") + engine.Entries[static_cast<std::size_t>(entry)].Label.Str();
    }
    return text;
}

TEST(ChartEngine, DescribesEveryLayout) {
    const struct {
        const char *Engine, *Order, *Interval, *Names, *Banks, *Groups;
    } cases[] = {
        {"tractor1", "1", "每 720° 点火一次", "", "1", "1"},
        // A cross-plane crank fires unevenly.
        {"yzfR1", "1-3-2-4", "最小间隔 90°", "", "1 2 3 4", "1 2 3 4"},
        {"v8", "1-5-4-2-6-3-7-8", "最小间隔 90°", "左列|右列", "L1 L2 L3 L4|R5 R6 R7 R8", "L1 L2 L3 L4|R5 R6 R7 R8"},
        {"porsche", "1-6-2-4-3-5", "最小间隔 120°", "左列|右列", "L1 L2 L3|R4 R5 R6", "L1 L2 L3|R4 R5 R6"},
        {"w16", "1-14-9-4-7-12-15-6-13-8-3-16-11-2-5-10", "最小间隔 45°", "A 列|B 列|C 列|D 列",
         "A1 A3 A5 A7|B2 B4 B6 B8|C9 C11 C13 C15|D10 D12 D14 D16", "A1 A3 A5 A7|B2 B4 B6 B8|C9 C11 C13 C15|D10 D12 D14 D16"},
        {"rotary", "转1-转2-转1-转2", "最小间隔 180°", "1 号转子|2 号转子", "转1 转1|转2 转2", "转1 转1|转2 转2"},
        {"catalog-mazda-cosmo-jc-20b-rew-1990", "转1-转2-转3-转1-转2-转3", "最小间隔 120°", "1 号转子|2 号转子|3 号转子",
         "转1 转1|转2 转2|转3 转3", "转1 转1|转2 转2|转3 转3"},
    };
    DriveFixture stand;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.Engine);
        stand.Model.SelectEngine(c.Engine);
        const ChartEngine engine = ChartEngine::Build(stand.Model);
        EXPECT_EQ(engine.FiringOrderText, c.Order);
        EXPECT_EQ(engine.IntervalText, c.Interval);
        std::string names;
        std::vector<std::vector<int>> banks;
        for (const ChartEngine::BankInfo& bank : engine.Banks) {
            names += (banks.empty() ? "" : "|") + bank.Name.Str();
            banks.push_back(bank.Entries);
        }
        EXPECT_EQ(names, c.Names);
        EXPECT_EQ(Labels(engine, banks), c.Banks);
        EXPECT_EQ(Labels(engine, engine.Groups), c.Groups);

        // Whatever the crank's angle, what fired last has the shortest phase.
        for (double crank = 0; crank < 720; crank += 7.5) {
            const double phase = engine.Phase(engine.FiringIndexAt(crank), crank);
            for (int entry = 0; entry < engine.Count(); entry++) EXPECT_LE(phase, engine.Phase(entry, crank)) << crank;
        }
    }
}

TEST(OrderSpectrum, FindsAnEnginesFiringOrder) {
    constexpr double SampleRate = 48000, Bins = 2048;
    for (const double cylinders : {1.0, 3.0, 4.0, 5.0, 8.0, 16.0, 32.0}) {
        const double firing = cylinders / 2;
        const OrderSpectrum spectrum = OrderSpectrum::Plan(firing);
        for (const double rpm : {2500.0, 7000.0}) {
            std::vector<float> magnitudes(static_cast<std::size_t>(Bins), 0.001f), bars(OrderSpectrum::MaxBars, -120.0f);
            const double bin = firing * rpm / 60 / (SampleRate / 2 / Bins);
            magnitudes[static_cast<std::size_t>(bin + 0.5)] = 0.5f;
            spectrum.Compute(magnitudes, SampleRate, rpm, bars);
            const int bar = spectrum.BarOf(firing);
            EXPECT_NEAR(bars[static_cast<std::size_t>(bar)], 20 * std::log10(0.5), 0.1) << cylinders << " cylinders at " << rpm;
            // Neighbours may share the tone, no others.
            for (int other = 0; other < spectrum.Bars; other++)
                EXPECT_TRUE(std::abs(other - bar) <= 1 || bars[static_cast<std::size_t>(other)] < -40)
                    << cylinders << " cylinders at " << rpm << ", bar " << other;
        }
    }
}

}  // namespace

}  // namespace Torvane::UI
