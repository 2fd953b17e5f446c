#include "ui/drive/RaceView.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ui/kit/ChartLayer.h"
#include "ui/kit/NumberLabel.h"
#include "ui/kit/PressButton.h"
#include "ui/session/DriveController.h"

namespace Torvane::UI {

namespace {

constexpr double LookAheadM = 700;
/// Wider bends count as straight.
constexpr double Straight = 1.0 / 260;

void AddButton(Element& parent, const Text& label, std::string_view variant, std::function<void()> action) {
    parent.Make<PressButton>(label, variant, "btn--small race-hud__button").Clicked.Add(std::move(action));
}

}  // namespace

const Text RaceView::CornerNames[]{"左小弯", "右小弯", "左弯", "右弯", "左直角弯", "右直角弯", "左发卡弯", "右发卡弯"};

RaceView::RaceView(DriveController& controller) : Element("race-view") {
    Make<ChartLayer>("race-view__layer");
    BuildCircuitPanel(controller);
    BuildDragPanel(controller);
}

void RaceView::BuildCircuitPanel(DriveController& controller) {
    Element& hud = Ui::Layer("race-hud", *this);
    Element& laps = Ui::Box("race-hud__panel", Ui::Box("race-hud__top", hud));
    Element& lap = Ui::Box("race-hud__row", laps);
    Ui::Text("第 1 圈", "race-hud__title", lap);
    lap.Make<NumberLabel>(" s", "race-hud__clock");
    Ui::Text("上圈 --:--.---", "race-hud__small", laps);
    Ui::Text("最佳 --:--.---", "race-hud__small", laps);
    Ui::Show(Ui::Text({}, "race-hud__banner", hud), false);

    Element& bottom = Ui::Box("race-hud__bottom", hud);
    Element& column = Ui::Box("race-hud__column", bottom);
    Element& corner = Ui::Box("race-hud__panel", column);
    Element& next = Ui::Box("race-hud__row", corner);
    Ui::Text("直道", "race-hud__title", next);
    next.Make<NumberLabel>(" m", "race-hud__small");
    corner.Make<NumberLabel>(" km/h", "race-hud__small", "能过 ");
    Element& speed = Ui::Box("race-hud__panel", column);
    speed.Make<NumberLabel>(" km/h", "race-hud__speed");
    speed.Make<NumberLabel>(" km/h", "race-hud__limit", "现在最快 ");
    AddButton(bottom, "回到起点", "secondary", [&controller] { controller.RestartTrack(); });
}

void RaceView::BuildDragPanel(DriveController& controller) {
    Element& hud = Ui::Layer("race-hud", *this);
    Ui::Text({}, "race-hud__title", Ui::Box("race-hud__panel", Ui::Box("race-hud__top", hud)));
    Element& bottom = Ui::Box("race-hud__bottom", hud);
    Element& run = Ui::Box("race-hud__panel race-hud__row", bottom);
    run.Make<NumberLabel>(" m", "race-hud__small", "你 ");
    run.Make<NumberLabel>(" m", "race-hud__small", "AI ");
    run.Make<NumberLabel>(" s", "race-hud__small", "用时 ");
    Element& buttons = Ui::Box("race-hud__buttons", bottom);
    AddButton(buttons, "结束", "ghost", [&controller] { controller.EndDragRace(); });
    AddButton(buttons, "开始加速赛", "primary",
              [&controller] { controller.DragRaceFinished() ? controller.RestartDragRace() : controller.ToggleDragRace(); });
}

std::optional<RaceView::Corner> RaceView::NextCorner(const Runtime::TrackLayout& layout, double s) {
    const int here = static_cast<int>(s / layout.StepM), reach = static_cast<int>(LookAheadM / layout.StepM);
    const auto curvature = [&](int ahead) {
        const int index = (here + ahead) % layout.Samples;
        return layout.Curvature[static_cast<std::size_t>(index < 0 ? index + layout.Samples : index)];
    };
    const auto bends = [&](int ahead) { return std::fabs(curvature(ahead)) >= Straight; };

    int entry = 0;
    while (entry < reach && !bends(entry)) entry++;
    if (entry == reach) return {};

    const bool right = curvature(entry) < 0;
    const auto belongs = [&](int ahead) { return bends(ahead) && (curvature(ahead) < 0) == right; };
    int first = entry;
    while (first > -reach && belongs(first - 1)) first--;

    Corner corner{.DistanceM = layout.StepM * entry};
    double angle = 0;
    for (int i = first; i < entry + reach && belongs(i); i++) {
        const double bend = std::fabs(curvature(i));
        if (i >= entry) corner.PeakCurvature = std::max(corner.PeakCurvature, bend);
        angle += bend * layout.StepM;
    }
    const double degrees = angle * 180 / std::numbers::pi;
    const std::size_t sharpness = degrees >= 150 ? 6 : degrees >= 75 ? 4 : degrees >= 48 ? 2 : 0;
    corner.Name = CornerNames[sharpness + (right ? 1 : 0)];
    return corner;
}

}  // namespace Torvane::UI
