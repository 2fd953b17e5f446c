#include "ui/drive/charts/GearboxChart.h"

#include <algorithm>
#include <array>

#include "base/AllocatedBytes.h"
#include "ui/drive/charts/ChartStand.h"
#include "ui/kit/ChartColors.h"
#include "ui/kit/UiColors.h"

namespace Torvane::UI {

namespace {

struct Stand : ChartStand<GearboxChart> {
    Stand() : ChartStand(Drive) { SetGears(std::array{0.0, 3.6, 2.19, 1.31, 1.0, 0.1}, 3.73); }

    void SetGears(std::span<const double> ratios, double finalDrive) {
        Chart.SetGears(ratios, static_cast<int>(ratios.size()) - 1, finalDrive);
        Show();
    }
    void ShiftTo(int gear) {
        Drive.SetAutomatic(false);
        Drive.SelectGear(gear);
        ASSERT_TRUE(RunUntil(3, [&] { return Drive.Gear() == gear; }));
        Show();
    }
    std::string Line() const { return Texts("chart-tile__note"); }
};

TEST(GearboxChart, TellsTheRatioOfTheGear) {
    Stand stand;
    EXPECT_EQ(stand.Line(), "N 空挡 · 动力断开");
    stand.ShiftTo(3);
    EXPECT_EQ(stand.Line(), "3 挡 · 1.31:1 × 3.73 = 4.89:1");
    // Drawn like 0.2, but told as it is
    stand.ShiftTo(5);
    EXPECT_EQ(stand.Line(), "5 挡 · 0.10:1 × 3.73 = 0.37:1");
    stand.SetGears(std::array{0.0, 2.0, 1.0}, 4);
    EXPECT_EQ(stand.Line(), "N 空挡 · 动力断开") << "There is no fifth gear any more";
}

TEST(GearboxChart, WheelsHaveTheSizesOfTheirRatio) {
    Stand stand;
    stand.SetGears(std::array{0.0, 2.0}, 4);
    const std::vector<Point> wheels = Stand::Drawn(stand.Still(), ChartColors::Metal),
                             shafts = Stand::Drawn(stand.Still(), ChartColors::MetalEdge);
    const auto [top, bottom] = std::ranges::minmax(wheels, {}, &Point::Y);
    const auto half = shafts.begin() + static_cast<std::ptrdiff_t>(shafts.size() / 2);
    const float input = Stand::Middle({shafts.begin(), half}).Y, output = Stand::Middle({half, shafts.end()}).Y;
    EXPECT_NEAR((bottom.Y - output) / (input - top.Y), 2, 0.05);
    EXPECT_NEAR((bottom.Y - top.Y) / 2, output - input, 0.1f * (output - input)) << "They touch";
}

TEST(GearboxChart, TheClutchShowsWhetherItCarriesAndSlips) {
    const struct {
        int Gear;
        double Clutch, SlipRpm;
        Color Plates;
    } cases[] = {
        {2, 1, 300, UiColors::Accent},        {2, 1, -301, UiColors::Warn},      {2, 0.13, 0, UiColors::Accent},
        {2, 0.12, 0, ChartColors::SteelDark}, {0, 1, 0, ChartColors::SteelDark},
    };
    Stand stand;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.SlipRpm + c.Clutch);
        stand.ShiftTo(c.Gear);
        stand.Frame.Drivetrain.Clutch = c.Clutch;
        stand.Frame.Drivetrain.SlipRpm = c.SlipRpm;
        stand.Show();
        const Platform::MeshVertex& plate = stand.Moving().Vertices()[2];
        const Color32 color = c.Plates;
        EXPECT_EQ(plate.Tint.R, color.R);
        EXPECT_EQ(plate.Tint.G, color.G);
    }
}

TEST(GearboxChart, HealthWarnsInTime) {
    Stand stand;
    auto& damage = stand.Frame.TransmissionDamage;
    Element& chip = *stand.Chart.Find("chart-health");
    damage.GearWear = 1;
    stand.Show();
    EXPECT_EQ(stand.Texts("chart-health"), "齿轮|100%") << "Nothing wears without a record";
    damage.Present = true;
    for (const auto& [health, state] : {std::pair(67, ""), {66, "is-warn"}, {35, "is-warn"}, {34, "is-danger"}}) {
        damage.GearWear = 1 - health / 100.0;
        stand.Show();
        EXPECT_EQ(stand.Texts("chart-health"), "齿轮|" + std::to_string(health) + "%");
        for (const std::string_view name : {"is-warn", "is-danger"}) EXPECT_EQ(chip.HasClass(name), name == state) << health;
    }
}

TEST(GearboxChart, ABrokenGearboxIsRepairedWithTheEngineOff) {
    Stand stand;
    const PressButton& button = stand.Chart.RepairButton();
    EXPECT_FALSE(button.IsDisplayed());
    ASSERT_TRUE(stand.StartEngine());
    stand.ShiftTo(2);
    auto& damage = stand.Frame.TransmissionDamage;
    damage.Present = damage.Failed = true;
    damage.Fault = "齿轮断齿";
    stand.Show();
    EXPECT_TRUE(stand.Texts("chart-foot-row").starts_with("齿轮|故障|离合器|故障|"));
    EXPECT_EQ(stand.Line(), "齿轮断齿 · 动力已断开");
    EXPECT_EQ(stand.Texts("chart-fault-badge"), "变速箱故障");
    EXPECT_EQ(stand.Texts("chart-repair"), "熄火后维修");
    EXPECT_FALSE(button.IsEnabled());

    stand.Drive.Stop();
    ASSERT_TRUE(stand.RunUntil(30, [&] { return stand.Drive.IsOff(); }));
    stand.Show();
    EXPECT_EQ(stand.Texts("chart-repair"), "维修变速箱");
    stand.Surface.Update(0);
    const Rect box = button.WorldBounds();
    const Point middle{box.X + box.Width / 2, box.Y + box.Height / 2};
    ASSERT_EQ(stand.Drive.Gear(), 2);
    stand.Surface.PointerDown(0, Platform::PointerKind::Mouse, 0, middle, 1);
    stand.Surface.PointerUp(0, Platform::PointerKind::Mouse, 0, middle);
    EXPECT_TRUE(stand.RunUntil(1, [&] { return stand.Drive.Gear() == 0; })) << "A repaired gearbox stands in neutral";

    damage.Failed = false;
    stand.Show();
    EXPECT_FALSE(button.IsDisplayed());
    EXPECT_EQ(stand.Texts("chart-fault-badge"), "");
}

TEST(GearboxChart, MovingDrawingAllocatesNothing) {
    Stand stand;
    stand.ShiftTo(2);
    const auto drive = [&] {
        for (int i = 0; i < 200; i++) {
            stand.Frame.Drivetrain.InputAngle = i * 0.1;
            stand.Frame.Drivetrain.SlipRpm = i * 10;
            stand.Frame.Drivetrain.SpeedKph = i;
            stand.Frame.TransmissionDamage.Failed = i > 150;
            stand.Show();
        }
    };
    stand.Frame.TransmissionDamage.Present = true;
    drive();
    const std::int64_t before = AllocatedBytes();
    drive();
    EXPECT_EQ(AllocatedBytes() - before, 0);
}

}  // namespace

}  // namespace Torvane::UI
