#include <gtest/gtest.h>
#include <imgui.h>
#include <malloc.h>

#include <array>
#include <glm/ext/matrix_transform.hpp>

#include "base/AllocatedBytes.h"
#include "harness/TestApp.h"
#include "platform/input/Input.h"
#include "platform/render/Camera.h"
#include "platform/render/Shader.h"
#include "platform/ui/StyleSheet.h"

using namespace Torvane;
using namespace Torvane::Platform;

namespace {

struct Corner {
    glm::vec3 Position;
    static constexpr VertexAttribute Attributes[] = {{VertexSlot::Position, 3, 0}};
    static constexpr VertexLayout Layout{sizeof(glm::vec3), Attributes};
};

constexpr std::string_view Sheet = R"(
.view { height: 200px; }
.button { height: 40px; background: #ff0000; align-items: center; justify-content: center; }
.row { height: 40px; }
)";

/// A page as the app has them: a 3D view, a number that changes all the time, a field, a button, and more than fits.
class SamplePage : public Component {
public:
    SamplePage() : Component("SamplePage") {}

    void Created() override {
        std::vector<StyleSheet::Fault> faults;
        Panel& panel = Application::Current()->GetPanel();
        panel.SetStyleSheet(StyleSheet::Parse(Sheet, faults));
        ASSERT_TRUE(faults.empty());
        Scroll = &panel.Root().Make<ScrollView>("page");
        View = &Scroll->Content().Make<Image>("view");
        View->SetTexture(_target.Texture());
        _number = &Scroll->Content().Make<Label>(Text(), "number");
        Field = &Scroll->Content().Make<TextField>("row field");
        Element& button = Scroll->Content().Make<Element>("button");
        button.Make<Label>("启动");
        button.On(EventType::Click, [this](UiEvent&) { ++Clicks; });
        for (int i = 0; i < 30; ++i) Scroll->Content().Make<Label>("第 " + std::to_string(i) + " 项", "row");
        for (int i = 0; i < 100; ++i) _numbers.push_back(std::to_string(6000 + i));

        _material.Shader = Shader::Load(TORVANE_TESTS "/platform/app", "triangle");
        constexpr std::array corners{Corner{{-1, 0, 0}}, Corner{{0, 1, 0}}, Corner{{1, 0, 0}}};
        constexpr std::array<std::uint32_t, 3> indices{0, 1, 2};
        _mesh = Mesh::Make<Corner>("Triangle", corners, indices);
        _camera.Target = &_target;
        _camera.Position = {0, 0, -3};
        _drawing = _camera.BeginRendering.Subscribe(
            [this](Camera& camera) { camera.Submit(*_mesh, _material, glm::rotate(glm::mat4(1), _angle, glm::vec3(0, 1, 0))); });
    }
    void Update(float) override {
        if (!Moves) return;
        _number->SetText(_numbers[static_cast<std::size_t>(++_frame) % _numbers.size()]);
        _angle = 0.5f * std::sin(static_cast<float>(_frame) * 0.01f);
    }
    std::uint32_t Picture() const { return _target.Texture(); }

    bool Moves = true;
    ScrollView* Scroll = nullptr;
    Image* View = nullptr;
    TextField* Field = nullptr;
    int Clicks = 0;

private:
    Label* _number = nullptr;
    std::vector<Text> _numbers;
    int _frame = 0;
    float _angle = 0;
    RenderTexture _target{"Sample", 320, 200, 1, Color::Hex(0x000000)};
    Camera _camera{"Sample"};
    Material _material;
    std::unique_ptr<Mesh> _mesh;
    Subscription _drawing;
};

Color32 PixelAt(const TestApp& app, Point place) {
    const std::vector<std::uint8_t> picture = app.App.Picture();
    const float scale = app.Panel.PixelsPerPoint();
    const auto at = 4 * (static_cast<std::size_t>(place.Y * scale) * static_cast<std::size_t>(app.Panel.PixelWidth()) +
                         static_cast<std::size_t>(place.X * scale));
    return {picture[at], picture[at + 1], picture[at + 2], picture[at + 3]};
}

}  // namespace

TEST(PageTest, IsSeenAndUsedWithTheMouse) {
    TestApp app({.Width = 400, .Height = 400, .Scale = 2});
    auto& page = app.App.Add<SamplePage>();
    app.Frames(2);
    EXPECT_EQ(PixelAt(app, {200, 75}), Color32(0, 255, 0, 255)) << "the triangle stands upright in its view";
    EXPECT_EQ(PixelAt(app, {200, 125}), Color32(0, 0, 0, 255));
    app.Click("启动");
    EXPECT_EQ(page.Clicks, 1);

    app.Click(".field");
    app.Type("涡轮 V8");
    EXPECT_EQ(page.Field->Value(), "涡轮 V8");
    app.Strike(Key::Backspace);
    app.Strike(Key::Return);
    EXPECT_EQ(page.Field->Value(), "涡轮 V");
    EXPECT_FALSE(page.Field->IsFocused());

    app.Wheel({200, 100}, -1);
    EXPECT_EQ(page.Scroll->Offset(), page.Scroll->WheelStep);
    EXPECT_EQ(app.Texts(*app.Find(".button")), "启动\n");
}

TEST(PageTest, AFingerScrollsFromAButtonWithoutPressingIt) {
    TestApp app({.Width = 400, .Height = 400, .Scale = 2.625f, .Touch = true});
    auto& page = app.App.Add<SamplePage>();
    app.Frames(2);
    app.Click("启动");
    EXPECT_EQ(page.Clicks, 1);
    const Rect button = app.Find(".button")->WorldBounds();
    app.Drag({200, button.Y + 20}, {200, button.Y - 130});
    EXPECT_EQ(page.Clicks, 1);
    EXPECT_GT(page.Scroll->Offset(), 100);
}

TEST(PageTest, ARotatedPhoneIsLaidOutAnew) {
    TestApp app({.Width = 400, .Height = 800, .Scale = 2, .Touch = true});
    auto& page = app.App.Add<SamplePage>();
    app.Frames(1);
    app.Resize(800, 400);
    EXPECT_EQ(page.View->Width(), 800);
    EXPECT_EQ(app.App.Picture().size(), 1600u * 800u * 4u);
}

TEST(PageTest, APartPaintedAnewLooksLikeTheWholePaintedAnew) {
    TestApp app({.Width = 400, .Height = 400, .Scale = 1.5f});
    auto& page = app.App.Add<SamplePage>();
    app.Frames(2);
    Element& box = app.Panel.Root().Make("button");
    box.Set(StyleProperty::Position, Position::Absolute);
    box.Set(StyleProperty::Width, 60);
    const std::function<void(float)> changes[] = {
        [](float) {},  // the view and the number alone
        [&](float i) { box.SetTranslate(30 * i, 170 + 10 * i); },
        [&](float i) { box.SetRotate(20 * i); },
        [&](float i) { box.Set(StyleProperty::Opacity, 1 - i / 4); },
        [&](float i) { page.Scroll->SetOffset(13 * i); },
        [&](float i) { box.Set(StyleProperty::Display, i == 2 ? Display::None : Display::Flex); },
        [&](float i) { page.View->SetTexture(i == 2 ? 0 : page.Picture()); },
    };
    for (std::size_t change = 0; change < std::size(changes); ++change)
        for (int i = 1; i <= 4; ++i) {
            changes[change](static_cast<float>(i));
            app.Frames();
            const std::vector<std::uint8_t> part = app.App.Picture();
            page.Moves = false;
            app.Resize(400, 400);
            app.Frames();
            page.Moves = true;
            ASSERT_TRUE(part == app.App.Picture()) << "change " << change << ", step " << i;
        }
}

TEST(PageTest, RunsWithoutGrowing) {
    TestApp app({.Width = 400, .Height = 400});
    app.App.Add<SamplePage>();
    const auto use = [&](int frames) {
        for (int i = 0; i < frames; ++i) {
            if (i % 30 == 0) Input::Current().Wheel({200, 200}, i % 60 == 0 ? -50.0f : 50.0f);
            app.Frames();
        }
    };
    use(300);
    const std::int64_t before = AllocatedBytes();
    use(300);
    EXPECT_EQ(AllocatedBytes() - before, 0);
}

TEST(PageTest, AMeshOnTheDeviceGivesItsMemoryBack) {
    const TestApp app({.Width = 64, .Height = 64});
    const std::vector<Corner> corners(1000000);
    const auto mesh = Mesh::Make<Corner>("Large", corners, std::array<std::uint32_t, 3>{0, 1, 2});
    mesh->Bind();
    const auto taken = [] {
        const struct mallinfo2 heap = mallinfo2();
        return heap.uordblks + heap.hblkhd;
    };
    const std::size_t before = taken();
    mesh->ReleaseCpuCopy();
    EXPECT_GE(before, taken() + corners.size() * sizeof(Corner));
}

TEST(PageTest, DebugPanelsTakeTheMouse) {
    struct Panels : Component {
        Panels() : Component("Panels") {}
        void DrawDebugPanel() override {
            ImGui::SetNextWindowPos({10, 10});
            ImGui::SetNextWindowSize({200, 100});
            ImGui::Begin("发动机 ✓");
            if (ImGui::Button("启动 Start", {180, 40})) ++Starts;
            ImGui::End();
        }
        int Starts = 0;
    };
    TestApp app({.Width = 300, .Height = 200});
    auto& panels = app.App.Add<Panels>();
    app.App.ShowsDebugPanels = true;
    app.Frames(2);
    app.Click({100, 60});
    EXPECT_EQ(panels.Starts, 1);
    EXPECT_GT(PixelAt(app, {30, 60}).B, 200) << "the button under the mouse is lit";
}
