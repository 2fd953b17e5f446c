#include "ui/drive/charts/FiringTimelineChart.h"

#include "ui/drive/charts/ChartStand.h"
#include "ui/kit/ChartColors.h"
#include "ui/kit/UiColors.h"

namespace Torvane::UI {

namespace {

using Stand = ChartStand<FiringTimelineChart>;

TEST(FiringTimelineChart, RowsStandInFiringOrder) {
    Stand stand;
    EXPECT_EQ(stand.Texts("chart-tile__labels"), "0°|180°|360°|540°|720°|L1|R5|L4|L2|R6|L3|R7|R8");
    stand.Select("custom");
    EXPECT_EQ(stand.Shown.Count(), 32);
    EXPECT_EQ(stand.Chart.Columns(), 1);
}

TEST(FiringTimelineChart, StrokesGoRoundTheCycle) {
    // One cylinder: its power stroke takes the first quarter of the row.
    Stand stand;
    stand.Select("tractor1");
    const auto span = [&](Color32 color) {
        const std::vector<Point> points = Stand::Drawn(stand.Still(), color);
        const auto [from, to] = std::ranges::minmax(points, {}, &Point::X);
        return std::pair{from.X, to.X};
    };
    const auto power = span(ChartColors::Power), exhaust = span(ChartColors::Exhaust), intake = span(ChartColors::Intake),
               compression = span(ChartColors::Compress);
    const float stroke = exhaust.first - power.first;
    EXPECT_GT(stroke, 50);
    EXPECT_NEAR(intake.first, exhaust.first + stroke, 0.01);
    EXPECT_NEAR(compression.first, intake.first + stroke, 0.01);

    // The last power stroke of a V8 begins at 630° and ends at the beginning of its row.
    const std::size_t bar = Stand::Drawn(stand.Still(), ChartColors::Power).size();
    stand.Select("v8");
    EXPECT_EQ(Stand::Drawn(stand.Still(), ChartColors::Power).size(), 9 * bar);
}

TEST(FiringTimelineChart, TheRowThatFiredGlows) {
    Stand stand;
    stand.Frame.FiringFlash = 1;
    float last = 0;
    int row = 0;
    for (const int entry : stand.Chart.RowEntries()) {
        stand.Show(stand.Shown.Entries[static_cast<std::size_t>(entry)].Deg + 1);
        EXPECT_EQ(stand.Chart.HighlightedRow(), row++);
        // The glow is the widest thing in this colour.
        const float y = Stand::Drawn(stand.Moving(), ChartColors::Power).front().Y;
        EXPECT_NEAR(y - last, row == 1 ? 14.5f : stand.Chart.RowHeight(), 0.01) << entry;
        last = y;
    }
    EXPECT_EQ(stand.Texts("chart-tile__meta"), "最小间隔 90°");

    stand.Now.Running = false;
    stand.Show();
    EXPECT_EQ(stand.Texts("chart-tile__meta"), "起动 / 滑行");
    stand.Now.Turning = false;
    stand.Show();
    EXPECT_EQ(stand.Texts("chart-tile__meta"), "待机 · 曲轴静止");
    stand.Now.Ready = false;
    stand.Show();
    EXPECT_EQ(stand.Texts("chart-tile__meta"), "等待仿真");
    EXPECT_EQ(stand.Chart.HighlightedRow(), -1);
}

}  // namespace

}  // namespace Torvane::UI
