#include <gtest/gtest.h>

#include <cmath>

#include "platform/ui/Panel.h"
#include "platform/ui/StyleSheet.h"
#include "ui/drive/DialGauge.h"
#include "ui/drive/GaugeScales.h"
#include "ui/drive/ShiftLights.h"
#include "ui/kit/NumberText.h"

namespace Torvane::UI {

namespace {

constexpr double None = GaugeDefinition::None;

const GaugeDefinition& Definition(GaugeSource source) { return GaugeDefinitions::All[static_cast<std::size_t>(source)]; }

std::vector<Text> Numbers(int last, int step) {
    std::vector<Text> texts;
    for (int value = 0; value <= last; value += step) texts.push_back(NumberText::Int(value));
    return texts;
}

bool Overlap(const Rect& a, const Rect& b) { return a.X < b.Right() && b.X < a.Right() && a.Y < b.Bottom() && b.Y < a.Bottom(); }

/// One dial of a given size in a panel of its own.
struct DialFixture {
    Platform::Panel Panel;
    DialGauge& Dial;

    explicit DialFixture(GaugeSource source, int size = 150) : Dial(Panel.Root().Make<DialGauge>(Definition(source))) {
        std::vector<Platform::StyleSheet::Fault> faults;
        const std::string side = std::to_string(size) + "px";
        Panel.SetStyleSheet(Platform::StyleSheet::Parse(".gauge__dial { width: " + side + "; height: " + side + "; }", faults));
        Panel.SetSize(500, 500, 1);
        Panel.Update(0);
    }
    Element& Part(std::string_view name) { return *Dial.Find(name); }
    float NeedleAngle() { return Part("gauge__needle").Style().Rotate; }
    std::vector<Text> Numbers() {
        std::vector<Text> texts;
        for (const auto& label : Part("gauge__numbers").Children())
            if (label->IsDisplayed()) texts.push_back(static_cast<Label&>(*label).GetText());
        return texts;
    }
    std::string Scale() {
        std::string scale;
        for (const Text& number : Numbers()) scale += number.Str() + " ";
        return scale;
    }
    std::string Readout() {
        std::string text;
        for (const auto& part : Part("gauge__value").Children()) text += static_cast<Label&>(*part).GetText().Str();
        return text;
    }
};

TEST(DialLayout, FindsTheKnownSolutions) {
    DialLayout layout;
    layout.Compute(300, true, Numbers(9, 1), 1.04f * DialLayout::TextEm("11,250"), "RPM");
    EXPECT_NEAR(layout.NumberFont, 19.2, 0.05);
    EXPECT_NEAR(layout.ValueFont, 39, 0.05);
    EXPECT_NEAR(layout.UnitFont, 12.6, 0.05);
    EXPECT_FLOAT_EQ(layout.RingScale, 1);

    // Wider numbers push the scale inwards.
    layout.Compute(150, false, Numbers(1200, 200), 1.04f * DialLayout::TextEm("1,500"), "N·m");
    EXPECT_NEAR(layout.NumberFont, 10.5, 0.05);
    EXPECT_NEAR(layout.ValueFont, 14.93, 0.01);
    EXPECT_NEAR(layout.UnitFont, 8, 0.05);
    EXPECT_NEAR(layout.RingScale, 0.856, 0.001);
}

TEST(DialLayout, KeepsTheFiguresOfEveryDialApart) {
    for (const GaugeDefinition& definition : GaugeDefinitions::All) {
        for (const int size : {100, 138, 188, 428}) {
            if (definition.Large() && size < 180) continue;
            SCOPED_TRACE(definition.Id.Str() + " " + std::to_string(size));
            DialLayout layout;
            layout.Compute(static_cast<float>(size), definition.Large(), DialFixture(definition.Source, size).Numbers(),
                           DialLayout::TextEm(definition.Max > 1000 ? "1,250" : "125"), definition.Unit);
            EXPECT_TRUE(layout.ReadoutFits);
            for (std::size_t i = 0; i < layout.NumberInk.size(); ++i) {
                EXPECT_FALSE(Overlap(layout.NumberInk[i], layout.ValueInk));
                EXPECT_FALSE(Overlap(layout.NumberInk[i], layout.UnitInk));
                EXPECT_FALSE(i > 0 && Overlap(layout.NumberInk[i], layout.NumberInk[i - 1]));
            }
        }
    }
}

TEST(DialLayout, FallsBackWhereNothingFits) {
    DialLayout layout;
    layout.Compute(40, false, Numbers(8, 1), 3, "RPM");
    EXPECT_FALSE(layout.ReadoutFits);
    EXPECT_EQ(layout.ValueFont, 8);
    EXPECT_EQ(layout.UnitFont, 6.5f);
}

TEST(DialLayout, MeasuresTextsByCharacter) {
    EXPECT_FLOAT_EQ(DialLayout::TextEm("12"), 1.042f);
    EXPECT_FLOAT_EQ(DialLayout::TextEm("°BTDC"), 2.62f);
    EXPECT_FLOAT_EQ(DialLayout::TextEm("发动机"), 3);
    EXPECT_EQ(DialLayout::TextEm(""), 0);
}

TEST(DialGauge, LabelsItsScale) {
    struct {
        GaugeSource Source;
        std::string Numbers, Caption;
    } scales[] = {
        {GaugeSource::Boost, "-1.0 -0.5 0.0 0.5 1.0 1.5 2.0 2.5 3.0 ", ""},
        {GaugeSource::Rpm, "0 1 2 3 4 5 6 7 8 ", "×1000 RPM"},
        {GaugeSource::Slip, "0 1 2 3 4 5 6 7 8 ", "×1000"},
        {GaugeSource::Torque, "0 200 400 600 800 1000 1200 ", ""},
    };
    for (const auto& [source, numbers, caption] : scales) {
        DialFixture dial(source);
        EXPECT_EQ(dial.Scale(), numbers);
        const auto* shown = static_cast<Label*>(dial.Dial.Find("gauge__scale-caption"));
        EXPECT_EQ(shown ? shown->GetText().Str() : "", caption);
    }
    DialFixture fuel(GaugeSource::FuelLevel);
    fuel.Dial.SetRange(0, 20, None, 8);
    EXPECT_EQ(fuel.Scale(), "0.0 2.5 5.0 7.5 10.0 12.5 15.0 17.5 20.0 ");
    DialFixture tach(GaugeSource::Rpm);
    tach.Dial.SetRange(0, 30000, 28000);
    EXPECT_EQ(tach.Numbers().size(), 25) << "Never more than 24 divisions";
    tach.Dial.SetRange(0, 9000, 7200, 9);
    EXPECT_EQ(tach.Scale(), "0 1 2 3 4 5 6 7 8 9 ");
    EXPECT_FALSE(tach.Part("gauge__numbers").Children()[7]->HasClass("is-red"));
    EXPECT_TRUE(tach.Part("gauge__numbers").Children()[8]->HasClass("is-red"));
}

TEST(DialGauge, NeedleFollowsWhileTheDigitsAreExact) {
    DialFixture coolant(GaugeSource::Coolant);
    coolant.Dial.Tick(80, false, 1.0f / 60, 0);
    EXPECT_NEAR(coolant.NeedleAngle(), 136.8 + 266.4 / 2, 0.01) << "The first value is there at once";
    EXPECT_EQ(coolant.Readout(), "80");

    // A share of the way that depends on the time since the last frame; a long break counts as 0.1 s.
    coolant.Dial.Tick(140, false, 1.0f / 60, 0);
    EXPECT_NEAR(coolant.NeedleAngle(), 270 + 133.2 * (1 - std::exp(-14.0 / 60)), 0.05);
    EXPECT_EQ(coolant.Readout(), "140");
    const float before = coolant.NeedleAngle();
    coolant.Dial.Tick(140, false, 9, 0);
    EXPECT_NEAR(coolant.NeedleAngle(), 403.2 - (403.2 - before) * std::exp(-1.4), 0.05);

    coolant.Dial.Tick(900, false, 0.1f, 0);
    EXPECT_FLOAT_EQ(coolant.NeedleAngle(), 403.2f);
    EXPECT_EQ(coolant.Readout(), "900");
}

TEST(DialGauge, ShowsWhatIsUnknownAndWhatIsWrong) {
    DialFixture boost(GaugeSource::Boost);
    boost.Dial.Tick(None, false, 0.1f, 0);
    EXPECT_FALSE(boost.Part("gauge__needle").Style().Visible);
    EXPECT_EQ(boost.Readout(), "—");
    boost.Dial.Tick(-0.69, true, 0.1f, 0);
    EXPECT_TRUE(boost.Part("gauge__needle").Style().Visible);
    EXPECT_EQ(boost.Readout(), "-0.69");
    EXPECT_TRUE(boost.Dial.HasClass("is-warning"));
    boost.Dial.Tick(1, false, 0.01f, 0.05f);
    EXPECT_EQ(boost.Readout(), "-0.69") << "The digits wait for their interval";
    boost.Dial.Tick(-0.004, false, 0.1f, 0);
    EXPECT_EQ(boost.Readout(), "0.00");
    EXPECT_FALSE(boost.Dial.HasClass("is-warning"));
}

TEST(GaugeDefinitions, StandAtTheirSourceAndReadItInItsUnit) {
    Runtime::SimFrame frame;
    for (std::size_t i = 0; i < GaugeDefinitions::All.size(); ++i) {
        EXPECT_EQ(static_cast<std::size_t>(GaugeDefinitions::All[i].Source), i);
        EXPECT_TRUE(std::isnan(GaugeDefinitions::Read(GaugeDefinitions::All[i].Source, &frame)));
    }
    EXPECT_TRUE(std::isnan(GaugeDefinitions::Read(GaugeSource::Rpm, nullptr)));
    frame.HasState = true;
    frame.Systems.SlipRpm = -320;
    frame.Systems.BoostBar = -0.7;
    frame.Systems.Health = 0.96;
    EXPECT_EQ(GaugeDefinitions::Read(GaugeSource::Slip, &frame), 320);
    EXPECT_EQ(GaugeDefinitions::Read(GaugeSource::Boost, &frame), -0.7);
    EXPECT_DOUBLE_EQ(GaugeDefinitions::Read(GaugeSource::Health, &frame), 96);
}

TEST(ShiftLights, LightUpTowardsTheRedline) {
    const auto lit = [](double rpm) {
        int count = 0;
        for (int i = 0; i < ShiftLights::Count; ++i) count += ShiftLights::IsLit(i, rpm, 7200);
        return count;
    };
    EXPECT_EQ(lit(3200), 0);
    EXPECT_EQ(lit(3300), 1);
    EXPECT_EQ(lit(6800), 11);
    EXPECT_EQ(lit(6850), 12);
}

TEST(GaugeScales, AreRoundAndLargeEnough) {
    struct {
        double Wanted, Top;
        int Majors;
    } nice[] = {{460, 500, 5}, {84.6, 100, 5}, {60, 60, 6}, {45, 50, 5}, {1.2, 1.2, 6}};
    for (const auto& [wanted, top, majors] : nice) {
        const GaugeScales::Scale scale = GaugeScales::NiceMax(wanted, 8);
        EXPECT_NEAR(scale.Top, top, 1e-9);
        EXPECT_EQ(scale.Majors, majors);
    }
    struct {
        double Redline, Top;
        int Majors;
    } tachs[] = {{7200, 9000, 9}, {7000, 8000, 8}, {9000, 10000, 10}, {20000, 22000, 11}, {None, 9000, 9}};
    for (const auto& [redline, top, majors] : tachs) {
        const GaugeScales::Scale scale = GaugeScales::TachScale(redline);
        EXPECT_EQ(scale.Top, top);
        EXPECT_EQ(scale.Majors, majors);
    }
    EXPECT_EQ(GaugeScales::NextStep(1), 2);
    EXPECT_EQ(GaugeScales::NextStep(2), 5);
    EXPECT_EQ(GaugeScales::NextStep(40), 80);
    EXPECT_EQ(GaugeScales::NextStep(80), 160);
}

TEST(GaugeScales, TopSpeedIsTheLowestKnownBound) {
    EngineInfo engine;
    engine.ForwardGears = 2;
    engine.Ratios = {0, 3, -1};
    engine.FinalDrive = 3.6;
    engine.TireCircumferenceM = 2;
    engine.Redline = 7200;
    EXPECT_NEAR(GaugeScales::TopSpeedBound(engine, None), 240, 1e-9);
    engine.SpeedLimiterKph = 180;
    EXPECT_NEAR(GaugeScales::TopSpeedBound(engine, None), 180, 1e-9);
    engine.DragArea = 0.7;
    EXPECT_LT(GaugeScales::TopSpeedBound(engine, 20), 180);
    EngineInfo unknown;
    unknown.ForwardGears = 0;
    EXPECT_TRUE(std::isnan(GaugeScales::TopSpeedBound(unknown, None)));
}

}  // namespace

}  // namespace Torvane::UI
