#include "ui/drive/charts/ChartsPanel.h"

#include <gtest/gtest.h>

#include "base/AllocatedBytes.h"
#include "platform/ui/Panel.h"
#include "ui/session/DriveFixture.h"

namespace Torvane::UI {

namespace {

struct Stand : DriveFixture {
    Platform::Panel Surface;
    ChartsPanel& Charts;

    Stand() : Charts(Surface.Root().Make<ChartsPanel>(Drive, nullptr)) {
        Surface.SetSize(400, 6000, 1);
        Surface.Update(0);
    }
    void Frame(const Rect& view = {0, 0, 400, 6000}) {
        Run(FrameS);
        Charts.Tick(static_cast<float>(FrameS), view);
        Surface.Update(static_cast<float>(FrameS));
    }
    /// The charts that show something moving, by their titles.
    int Drawn() const {
        int drawn = 0;
        for (const auto& cell : Surface.Root().Find("charts-grid")->Children()) {
            const Element& layer = *cell->Find("chart-tile__canvas")->Children()[1];
            drawn += static_cast<const ChartLayer&>(layer).Mesh.VertexCount() > 0;
        }
        return drawn;
    }
};

TEST(ChartsPanel, DrawsOnlyWhatCanBeSeen) {
    Stand stand;
    for (int i = 0; i < 20; i++) stand.Frame();
    EXPECT_EQ(stand.Drawn(), 0) << "Folded";
    stand.Charts.SetExpanded(true);
    stand.Surface.Update(0);
    const auto& second = *stand.Surface.Root().Find("charts-grid")->Children()[1];
    // The second tile begins just too far below the window.
    const Rect view{0, 0, 400, second.WorldBounds().Y - 41};
    for (int i = 0; i < 5; i++) stand.Frame(view);
    EXPECT_EQ(stand.Drawn(), 1);
    for (int i = 0; i < 5; i++) stand.Frame();
    EXPECT_EQ(stand.Drawn(), 7) << "All but the dyno, which needs a session";
}

TEST(ChartsPanel, PromisesOnlyFiringOrdersThatTheDataKnow) {
    Stand stand;
    stand.Charts.SetExpanded(true);
    const auto hint = [&] {
        for (int i = 0; i < 5; i++) stand.Frame();
        return static_cast<Label*>(stand.Surface.Root().Find("charts-panel__hint"))->GetText().Str();
    };
    EXPECT_NE(hint().find("真实的点火顺序"), std::string::npos);
    stand.Bridge.ApplyTuning([](Tuning::TuningModel& model) { model.SelectEngine("catalog-toyota-hilux-1gd-mt-2021"); });
    EXPECT_NE(hint().find("非原厂点火顺序"), std::string::npos);
}

TEST(ChartsPanel, ShowsARunningEngineWithoutAllocating) {
    Stand stand;
    stand.Charts.SetExpanded(true);
    ASSERT_TRUE(stand.StartEngine());
    stand.Drive.PointerThrottle(true);
    stand.Drive.SetThrottleFromPointer(60);
    for (int i = 0; i < 100; i++) stand.Frame();
    // From here on only the crank turns: new figures would make new texts, once each.
    Runtime::SimFrame& frame = stand.Situation();
    const auto turn = [&] {
        std::int64_t allocated = 0;
        for (int i = 0; i < 200; i++) {
            frame.DisplayCrankDegrees = i * 53 % 720;
            frame.VisualTime += Stand::FrameS;
            const std::int64_t before = AllocatedBytes();
            stand.Charts.Tick(static_cast<float>(Stand::FrameS), {0, 0, 400, 6000});
            allocated += AllocatedBytes() - before;
        }
        return allocated;
    };
    turn();
    EXPECT_EQ(turn(), 0);
}

}  // namespace

}  // namespace Torvane::UI
