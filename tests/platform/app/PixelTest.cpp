#include <GLES3/gl3.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "platform/app/Application.h"
#include "platform/painting/Painter.h"
#include "platform/ui/Panel.h"
#include "platform/ui/StyleSheet.h"

namespace Torvane::Platform {

void PrintTo(const Color32& color, std::ostream* out) {
    *out << '(' << int{color.R} << ' ' << int{color.G} << ' ' << int{color.B} << ')';
}

namespace {

/// A black page of 100 × 100 points, looked at pixel by pixel.
class Pixels : public testing::TestWithParam<float> {
protected:
    Pixels() : App({.Width = 100, .Height = 100, .Scale = Scale(), .Driven = true}), Root(App.GetPanel().Root()) { App.Start(); }

    static float Scale() { return testing::UnitTest::GetInstance()->current_test_info()->value_param() ? GetParam() : 1; }

    void Show(std::string_view sheet) {
        std::vector<StyleSheet::Fault> faults;
        const std::string all = ":root{background:black} * {position:absolute} " + std::string(sheet);
        App.GetPanel().SetStyleSheet(StyleSheet::Parse(all, faults));
        ASSERT_TRUE(faults.empty()) << faults[0].Reason;
        Draw();
    }
    void Draw() {
        App.Frame(0);
        _picture = App.Picture();
    }
    Color32 At(int x, int y) const {
        const std::uint8_t* texel = &_picture[4 * static_cast<std::size_t>(y * App.GetPanel().PixelWidth() + x)];
        return {texel[0], texel[1], texel[2], 255};
    }
    /// The first and the last row with anything of at least this brightness, and likewise for columns.
    struct Extent {
        int Top = 1 << 20, Bottom = -1, Left = 1 << 20, Right = -1;
        friend bool operator==(const Extent&, const Extent&) = default;
    };
    Extent Ink(int brightness) const {
        Extent extent;
        for (int y = 0; y < App.GetPanel().PixelHeight(); ++y)
            for (int x = 0; x < App.GetPanel().PixelWidth(); ++x)
                if (At(x, y).G >= brightness) {
                    extent.Top = std::min(extent.Top, y);
                    extent.Bottom = std::max(extent.Bottom, y);
                    extent.Left = std::min(extent.Left, x);
                    extent.Right = std::max(extent.Right, x);
                }
        return extent;
    }
    int Brightest() const {
        int brightest = 0;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x) brightest = std::max<int>(brightest, At(x, y).G);
        return brightest;
    }
    void Paint(std::function<void(Painter&)> painter) {
        Root.Make("canvas").SetPainter(std::move(painter));
        Show(".canvas{inset:0}");
    }

    Application App;
    Element& Root;

private:
    std::vector<std::uint8_t> _picture;
};

constexpr Color32 Black{0, 0, 0, 255}, White{255, 255, 255, 255}, Red{255, 0, 0, 255}, Blue{0, 0, 255, 255}, Lime{0, 255, 0, 255};

TEST_F(Pixels, BoxesHaveSharpEdgesOneSidedBordersAndSingleRoundCorners) {
    Root.Make("a");
    Root.Make("b");
    Show(
        ".a{left:10px;top:10px;width:40px;height:40px;background:#00f;border:2px solid #f00;border-radius:0 12px 0 0}"
        ".b{left:60px;top:10px;width:20px;height:20px;background:#00f;border-left:3px solid #f00;border-bottom:1px solid #0f0}");
    const struct {
        int X, Y;
        Color32 Shows;
    } places[] = {{9, 30, Black}, {10, 30, Red},  {11, 30, Red},   {12, 30, Blue},  {30, 9, Black},  {30, 10, Red},
                  {30, 12, Blue}, {10, 10, Red},  {49, 10, Black}, {47, 12, Black}, {49, 49, Red},   {50, 49, Black},
                  {60, 12, Red},  {62, 12, Red},  {63, 12, Blue},  {79, 12, Blue},  {80, 12, Black}, {70, 10, Blue},
                  {70, 28, Blue}, {70, 29, Lime}, {70, 30, Black}};
    for (const auto& [x, y, shows] : places) EXPECT_EQ(At(x, y), shows) << x << ", " << y;
}

TEST_F(Pixels, GradientsOpacityAndShadow) {
    Root.Make("gradient");
    Root.Make("faint").Make("inner");
    Root.Make("shadow");
    Show(
        ".gradient{left:0;top:0;width:20px;height:100px;background:linear-gradient(180deg,white,black)}"
        ".faint{left:30px;top:10px;width:20px;height:20px;opacity:0.5;background:white}"
        ".inner{left:5px;top:5px;width:5px;height:5px;opacity:0.5;background:black}"
        ".shadow{left:60px;top:60px;width:20px;height:20px;background:#00f;box-shadow:0 0 10px white}");
    EXPECT_NEAR(At(10, 0).G, 254, 2);
    EXPECT_NEAR(At(10, 50).G, 127, 2);
    EXPECT_NEAR(At(10, 99).G, 1, 2);
    EXPECT_NEAR(At(32, 12).G, 128, 1);
    EXPECT_NEAR(At(37, 17).G, 96, 1);
    // Half of it at the edge, fading evenly on all sides, gone at last.
    EXPECT_EQ(At(70, 70), Blue);
    EXPECT_NEAR(At(59, 70).G, 117, 12);
    for (int distance = 1; distance < 10; ++distance) EXPECT_GT(At(60 - distance, 70).G, At(59 - distance, 70).G) << distance;
    EXPECT_LT(At(46, 70).G, 2);
    for (const Color32& other : {At(84, 70), At(70, 55), At(70, 84)}) EXPECT_NEAR(other.G, At(55, 70).G, 2);
    EXPECT_LT(At(56, 56).G, At(56, 70).G);
}

TEST_F(Pixels, NothingShowsOutsideAScrollViewOrARoundElement) {
    auto& view = Root.Make<ScrollView>("view");
    view.Content().Make("long");
    Root.Make("round").Make("fill");
    Show(
        ".view{left:10px;top:10px;width:30px;height:30px} .scroll-view__content{position:relative} .long{position:relative;"
        "width:60px;height:200px;margin-top:10px;background:white}"
        ".round{left:60px;top:10px;width:30px;height:30px;overflow:hidden;border-radius:15px;border:1px solid #f00}"
        ".fill{inset:-10px;background:white}");
    EXPECT_EQ(At(20, 19), Black);
    EXPECT_EQ(At(20, 20), White);
    EXPECT_EQ(At(39, 39), White);
    EXPECT_EQ(At(40, 30), Black);
    EXPECT_EQ(At(20, 40), Black);
    view.SetOffset(5);
    Draw();
    EXPECT_EQ(At(20, 14), Black);
    EXPECT_EQ(At(20, 15), White);

    EXPECT_EQ(At(75, 25), White);
    EXPECT_GT(At(61, 25).G, 250);
    EXPECT_EQ(At(62, 12), Black);
    EXPECT_EQ(At(60, 25).G, 0) << "the border itself is not covered";
}

/// Steps paint only what changed, and nothing that a layer above hides.
TEST_F(Pixels, APictureMadeInStepsIsTheOneMadeAtOnce) {
    Element& dot = Root.Make("dot");
    for (const char* cover : {"plain", "round", "faint", "turned", "framed"}) Root.Make(cover);
    Root.Make("porthole").Make("inside");
    Show(
        ".dot{left:0;top:0;width:3px;height:3px;background:white}"
        ".plain{left:5px;top:5px;width:20px;height:20px;background:#00f}"
        ".round{left:35px;top:2px;width:60px;height:60px;background:#f00;border-radius:30px}"
        ".faint{left:5px;top:30px;width:25px;height:25px;background:#0f0;opacity:0.5}"
        ".turned{left:8px;top:65px;width:25px;height:25px;background:#00f;rotate:30deg}"
        ".framed{left:50px;top:65px;width:34px;height:30px;background:#00f;border:8px solid rgb(255 0 0 / 50%)}"
        ".porthole{left:110px;top:5px;width:80px;height:80px;overflow:hidden;border-radius:40px}"
        ".inside{inset:-10px;background:#0f0}");
    App.Resize(200, 100);
    for (int y = 0; y < 97; y += 3)
        for (int x = 0; x < 197; x += 3) {
            dot.SetTranslate(static_cast<float>(x), static_cast<float>(y));
            App.Frame(0);
            const auto inSteps = App.Picture();
            App.Resize(200, 100);
            App.Frame(0);
            ASSERT_TRUE(inSteps == App.Picture()) << x << ", " << y;
        }
}

TEST_F(Pixels, APictureStandsUprightWhicheverWayItsRowsRun) {
    GLuint texture = 0;
    const std::uint8_t rows[] = {255, 0, 0, 255, 0, 0, 255, 255};
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, 1, 2, 0, GL_RGBA, GL_UNSIGNED_BYTE, rows);
    Root.Make<Image>("a").SetTexture(texture);
    Root.Make<Image>("b").SetTexture(texture, false);
    Root.Make<Image>("c");
    Show(".a,.b,.c{left:0;top:0;width:20px;height:20px} .b{left:30px} .c{left:60px}");
    EXPECT_EQ(At(10, 2), Blue);
    EXPECT_EQ(At(10, 17), Red);
    EXPECT_EQ(At(40, 2), Red);
    EXPECT_EQ(At(70, 2), Black);
}

TEST_F(Pixels, ATranslucentStrokeIsNowhereDarkerThanItsColour) {
    const Color half{1, 1, 1, 0.5f};
    Paint([&](Painter& p) {
        // A bend, sharp corners, and a line across itself.
        p.BeginPath();
        p.Arc({30, 30}, 20, 90, 350);
        p.LineTo({90, 60});
        p.LineTo({20, 70});
        p.LineTo({80, 20});
        p.Stroke(half, 6, LineCap::Round, LineJoin::Round);
        p.BeginPath();
        p.MoveTo({10, 90});
        p.LineTo({90, 90});
        p.Stroke(half, 4);
    });
    EXPECT_LE(Brightest(), 128);
    for (const Point on : {Point{10, 30}, {30, 10}, {50, 65}, {20, 70}, {50, 45}, {50, 90}})
        EXPECT_NEAR(At(static_cast<int>(on.X), static_cast<int>(on.Y)).G, 128, 1) << on.X << ", " << on.Y;
}

TEST_F(Pixels, StrokesKeepTheirWidthAndRingsHaveNeitherSeamNorHole) {
    Paint([](Painter& p) {
        const Color white{1, 1, 1, 1};
        p.BeginPath();
        p.MoveTo({10, 5.5f});
        p.LineTo({30, 5.5f});
        p.Stroke(white, 1);
        // Half a pixel wide: as bright as it is wide.
        p.BeginPath();
        p.MoveTo({10, 10.5f});
        p.LineTo({30, 10.5f});
        p.Stroke(white, 0.5f);
        p.BeginPath();
        p.Arc({30, 50}, 15, 0, 360);
        p.Stroke(white, 6);
        // As wide as the circle.
        p.BeginPath();
        p.Arc({70, 50}, 5, 0, 360);
        p.Stroke(white, 10);
    });
    EXPECT_EQ(At(20, 5), White);
    EXPECT_EQ(At(20, 4), Black);
    EXPECT_EQ(At(20, 6), Black);
    EXPECT_EQ(At(9, 5), Black);
    EXPECT_EQ(At(10, 5), White);
    const int thin = At(20, 9).G + At(20, 10).G + At(20, 11).G;
    EXPECT_NEAR(thin, 128, 45);
    for (int degrees = 0; degrees < 360; degrees += 5) {
        const double angle = degrees * 3.14159265 / 180;
        const auto at = [&](double radius) {
            return At(static_cast<int>(30 + radius * std::cos(angle)), static_cast<int>(50 + radius * std::sin(angle)));
        };
        EXPECT_EQ(at(15), White) << degrees;
        EXPECT_EQ(at(10), Black) << degrees;
    }
    for (int x = 62; x < 78; ++x) EXPECT_EQ(At(x, 50), White) << x;
    EXPECT_EQ(At(81, 50), Black);
}

TEST_F(Pixels, FillsRunBetweenTheirColours) {
    Paint([](Painter& p) {
        const Color white{1, 1, 1, 1}, black{0, 0, 0, 1};
        const auto square = [&](float x, float y) {
            p.BeginPath();
            p.MoveTo({x, y});
            p.LineTo({x + 40, y});
            p.LineTo({x + 40, y + 40});
            p.LineTo({x, y + 40});
            p.ClosePath();
        };
        // Both end within the shape.
        square(0, 0);
        p.FillLinear({10, 0}, white, {30, 0}, black);
        square(50, 0);
        p.FillRadial({60, 20}, 10, white, {0, 0, 1, 1});
        const MeshVertex corners[] = {
            {0, 50, Color32(255, 0, 0, 255)}, {40, 50, Color32(255, 0, 0, 255)}, {0, 90, Color32(0, 0, 255, 255)}};
        // The second triangle asks for a corner that isn't there.
        const std::uint16_t indices[] = {0, 1, 2, 0, 1, 3};
        p.Mesh(corners, indices);
    });
    EXPECT_EQ(At(5, 20), White);
    EXPECT_NEAR(At(20, 5).G, 121, 4);
    EXPECT_NEAR(At(20, 35).G, 121, 4);
    EXPECT_EQ(At(35, 20), Black);
    EXPECT_GT(At(60, 20).G, 230);
    EXPECT_NEAR(At(65, 20).G, 115, 12);
    EXPECT_NEAR(At(60, 14).G, 115, 12);
    EXPECT_EQ(At(85, 20), Blue);
    EXPECT_GT(At(2, 51).R, 240);
    EXPECT_NEAR(At(2, 70).B, 128, 8);
    EXPECT_EQ(At(38, 88), Black);
}

INSTANTIATE_TEST_SUITE_P(Scales, Pixels, testing::Values(1.0f, 2.0f, 2.625f));

/// The dials place their figures by these measures.
TEST_P(Pixels, DigitsStandOnTheirBaselineAndStaySharpWhenMoved) {
    const float scale = GetParam();
    Label& label = Root.Make<Label>("800", "text");
    Show(".text{left:10px;top:10px;font-size:24px;color:white}");
    const Extent ink = Ink(100);
    const float baseline = (10 + 1.16f * 24) * scale, height = 0.762f * 24 * scale;
    // Round digits reach a little below it.
    EXPECT_NEAR(static_cast<float>(ink.Bottom + 1), baseline + 0.01f * 24 * scale, 1);
    EXPECT_NEAR(static_cast<float>(ink.Bottom + 1 - ink.Top), height, 1.5f);
    // Moved by a part of a pixel the text moves by a whole one or not at all.
    const Color32 inside = At(ink.Left, (ink.Top + ink.Bottom) / 2);
    label.SetTranslate(0.3f / scale, 0.3f / scale);
    Draw();
    EXPECT_EQ(Ink(100), ink);
    EXPECT_EQ(At(ink.Left, (ink.Top + ink.Bottom) / 2), inside);
    // Twice as large by a transform it is as sharp as text of that size.
    label.SetScale(2, 2);
    Show(".text{left:10px;top:10px;font-size:24px;color:white;transform-origin:0% 0%}");
    const Extent scaled = Ink(100);
    label.SetTranslate(0, 0);
    label.SetScale(1, 1);
    Show(".text{left:10px;top:10px;font-size:48px;color:white}");
    EXPECT_EQ(scaled, Ink(100));
}

}  // namespace
}  // namespace Torvane::Platform
