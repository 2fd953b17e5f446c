#include "ui/drive/charts/GearboxChart.h"

#include <algorithm>
#include <cmath>

#include "base/Angles.h"
#include "base/Rounding.h"
#include "physics/values/JsMath.h"
#include "ui/kit/ChartColors.h"
#include "ui/kit/NumberText.h"
#include "ui/kit/UiColors.h"
#include "ui/session/DriveController.h"

namespace Torvane::UI {

namespace {

constexpr float ClutchX = 26;
/// The clutch carries from here on.
constexpr double CarryingClutch = 0.12;
constexpr double SlippingRpm = 300;
/// A shorter gear is drawn like this one.
constexpr double LowestRatio = 0.2;

TextCache& SpeedTexts() {
    static TextCache texts([](std::int64_t kph) { return Text(std::to_string(kph) + " km/h"); }, 4096);
    return texts;
}
TextCache& PercentTexts() {
    static TextCache texts([](std::int64_t percent) { return Text(std::to_string(percent) + "%"); }, 4096);
    return texts;
}

bool GearboxFailed(const ChartContext& context) { return context.Frame->TransmissionDamage.IsBroken(); }

/// Rim, teeth, a spoke that shows the turn, and hub.
void DrawWheel(ChartMesh& mesh, Point center, float radius, int teeth, double turn, const Color& color, bool on) {
    const auto at = [&](double angle, float share) {
        return center + Point{static_cast<float>(std::cos(angle)), static_cast<float>(std::sin(angle))} * (share * radius);
    };
    mesh.Ring(center, 0.92f * radius, on ? 1.8f : 1.1f, color.WithAlpha(on ? 1 : 0.7f));
    for (int i = 0; i < teeth; i++) {
        const double angle = turn + Tau * i / teeth;
        mesh.Line(at(angle, 0.92f), at(angle, 1.08f), on ? 1.8f : 1.2f, color.WithAlpha(on ? 1 : 0.6f));
    }
    mesh.Line(center, at(turn, 0.72f), 1.3f, color.WithAlpha(on ? 0.9f : 0.45f));
    mesh.FillCircle(center, std::max(0.17f * radius, 1.5f), color);
}

}  // namespace

GearboxChart::GearboxChart(DriveController& controller)
    : ChartTile("变速箱动力流", "chart-tile--gearbox"), _controller(controller) {
    Element& row = Ui::Box("chart-foot-row", Foot());
    _gears = AddHealth("齿轮", row);
    _clutchHealth = AddHealth("离合器", row);
    Element& clutch = Ui::Box("chart-inline", row);
    Ui::Text("离合", "chart-inline__label", clutch);
    _clutch = &clutch.Make<NumberLabel>("%", "chart-inline__value");
    Ui::Text("滑差", "chart-inline__label", clutch);
    _slip = &clutch.Make<NumberLabel>(" RPM", "chart-inline__value");
    _line = &Ui::Text({}, "chart-tile__note", Foot());
    _repair = &Foot().Make<PressButton>("维修变速箱", "danger", "btn--small chart-repair");
    _repair->Clicked.Add([this] {
        if (_controller.IsOff()) _controller.RepairGearbox();
    });
    Ui::Show(*_repair, false);
    Ui::Show(Foot(), true);
    _badge = &Ui::Text("变速箱故障", "chart-fault-badge chart-fault-badge--center", Canvas());
    Ui::Show(*_badge, false);
}

GearboxChart::Health GearboxChart::AddHealth(const Text& name, Element& row) {
    Element& chip = Ui::Box("chart-health", row);
    Ui::Text(name, "chart-health__label", chip);
    return {&chip, &Ui::Text(NumberText::Dash, "chart-health__value", chip)};
}

void GearboxChart::Health::Show(double wear, bool failed) const {
    const auto health = static_cast<int>(RoundHalfEven((1 - wear) * 100));
    Value->SetText(failed ? Text("故障") : PercentTexts().Get(health));
    Chip->SetClass("is-warn", !failed && health >= 35 && health <= 66);
    Chip->SetClass("is-danger", failed || health < 35);
}

float GearboxChart::DesiredHeight(float width) const { return std::clamp(width * 0.46f, 150.0f, 250.0f); }

void GearboxChart::SetGears(std::span<const double> ratios, int forwardGears, double finalDrive) {
    const auto fixed = [](double value) { return Physics::JsMath::ToFixed(value, 2); };
    _pairs.resize(static_cast<std::size_t>(std::max(0, forwardGears)));
    for (std::size_t i = 0; i < _pairs.size(); i++) {
        const double ratio = ratios[i + 1];
        _pairs[i].Ratio = std::max(LowestRatio, ratio);
        _pairs[i].Line = std::to_string(i + 1) + " 挡 · " + fixed(ratio) + ":1 × " + fixed(finalDrive) + " = " +
                         fixed(ratio * finalDrive) + ":1";
    }
    InvalidateStatic();
}

const GearboxChart::Pair* GearboxChart::Selected() const {
    const auto gear = static_cast<int>(_controller.Gear());
    return gear >= 1 && gear <= static_cast<int>(_pairs.size()) ? &_pairs[static_cast<std::size_t>(gear - 1)] : nullptr;
}

void GearboxChart::DrawStatic(ChartMesh& mesh, const Rect& area) {
    if (_pairs.empty()) return;
    double longest = 1;
    for (const Pair& pair : _pairs) longest = std::max(longest, pair.Ratio);
    const float pitch = (area.Width - 56) / static_cast<float>(_pairs.size());
    // The largest wheel still fits between its neighbours.
    const float distance = std::min((area.Height - 44) * 0.78f, pitch * 0.47f * static_cast<float>((longest + 1) / longest));
    const float middle = area.Height / 2 + 4;
    _inputY = middle - distance / 2;
    _outputY = middle + distance / 2;
    mesh.Line({34, _inputY}, {area.Width - 10, _inputY}, 3, ChartColors::MetalEdge);
    mesh.Line({40, _outputY}, {area.Width - 10, _outputY}, 3, ChartColors::MetalEdge);
    // Clear of the clutch
    Labels().Place("输入", 6, _inputY - 23);
    Labels().Place("输出", 6, _outputY + 12);
    for (std::size_t i = 0; i < _pairs.size(); i++) {
        Pair& pair = _pairs[i];
        pair.X = 46 + pitch * (static_cast<float>(i) + 0.5f);
        pair.In = distance / static_cast<float>(pair.Ratio + 1);
        pair.Out = distance - pair.In;
        mesh.FillCircle({pair.X, _inputY}, 0.92f * pair.In, ChartColors::Metal);
        mesh.FillCircle({pair.X, _outputY}, 0.92f * pair.Out, ChartColors::Metal);
        Labels().Place(NumberText::Int(static_cast<std::int64_t>(i) + 1), pair.X, std::max(_inputY - pair.In - 11, 9.0f),
                       ChartLabels::Align::Center, "chart__label--gear");
    }
}

void GearboxChart::DrawClutch(ChartMesh& mesh, const ChartContext& context, bool failed) const {
    const auto& drivetrain = context.Frame->Drivetrain;
    const bool engaged = _controller.Gear() >= 1 && !failed && drivetrain.Clutch > CarryingClutch;
    const Color color = failed                                        ? UiColors::Danger
                        : !engaged                                    ? ChartColors::SteelDark
                        : std::fabs(drivetrain.SlipRpm) > SlippingRpm ? UiColors::Warn
                                                                      : UiColors::Accent;
    const float gap = engaged ? 1.5f : 6, span = _outputY - _inputY, half = span < 14 ? 7.7f : 0.55f * std::min(span, 26.0f);
    for (const float x : {ClutchX - gap, ClutchX + gap}) mesh.Line({x, _inputY - half}, {x, _inputY + half}, 3, color);
    // From the engine
    mesh.Line({6, _inputY}, {ClutchX - gap, _inputY}, 3,
              context.Running || context.Coasting ? UiColors::Accent.WithAlpha(0.8f) : ChartColors::MetalEdge);
}

void GearboxChart::DrawDynamic(ChartMesh& mesh, const Rect& area, const ChartContext& context) {
    if (_pairs.empty() || !context.Ready) return;
    const auto& drivetrain = context.Frame->Drivetrain;
    const bool failed = GearboxFailed(context);
    DrawClutch(mesh, context, failed);

    const Pair* selected = Selected();
    const float power = std::min(static_cast<float>(std::fabs(drivetrain.AccelMs2)) / 5, 1.0f);
    int teeth = 11;
    for (const Pair& pair : _pairs) {
        const bool on = &pair == selected && !failed;
        const Point input{pair.X, _inputY}, output{pair.X, _outputY};
        if (on) {
            mesh.Glow({pair.X, _inputY + pair.In}, pair.In + pair.Out, UiColors::Accent.WithAlpha(0.18f + 0.4f * power));
            mesh.Line(input, output, 3 + 2 * power, UiColors::Accent.WithAlpha(0.35f + 0.55f * power));
        }
        const Color color = &pair != selected ? ChartColors::MetalEdge : failed ? UiColors::Danger : UiColors::Accent;
        // All wheels sit fast on the input shaft; on the output shaft only the selected one does.
        DrawWheel(mesh, input, pair.In, teeth, drivetrain.InputAngle, color, on);
        DrawWheel(mesh, output, pair.Out, teeth + 2, on ? -drivetrain.OutputAngle : -drivetrain.InputAngle / pair.Ratio, color,
                  on);
        teeth++;
    }
    if (!failed) return;
    const Rect frame{0.14f * area.Width, area.Height / 2 - 13, 0.72f * area.Width, 26};
    mesh.FillRoundRect(frame, 7, UiColors::Danger.WithAlpha(0.16f));
    mesh.StrokeRoundRect(frame, 7, 1.2f, UiColors::Danger);
}

void GearboxChart::TickText(const ChartContext& context) {
    if (!context.Ready) return;
    const auto& damage = context.Frame->TransmissionDamage;
    const auto& drivetrain = context.Frame->Drivetrain;
    const bool failed = GearboxFailed(context);
    _gears.Show(damage.Present ? damage.GearWear : 0, failed);
    _clutchHealth.Show(damage.Present ? damage.ClutchWear : 0, failed);
    _clutch->SetValue(drivetrain.Clutch * 100);
    _slip->SetValue(std::fabs(drivetrain.SlipRpm));

    if (failed && (_broken.Empty() || damage.Fault != _fault)) {
        _fault = damage.Fault;
        _broken = (_fault.Empty() ? Physics::BrokenGearboxText : _fault).Str() + " · 动力已断开";
    }
    const Pair* selected = Selected();
    _line->SetText(failed ? _broken : selected ? selected->Line : Text("N 空挡 · 动力断开"));
    Ui::Show(*_badge, failed);
    Ui::Show(*_repair, failed);
    _repair->SetText(_controller.IsOff() ? Text("维修变速箱") : Text("熄火后维修"));
    _repair->SetInteractable(_controller.IsOff());
    SetMeta(SpeedTexts().Get(NumberText::Round(drivetrain.SpeedKph)));
}

}  // namespace Torvane::UI
