#include "ui/drive/charts/SectionChart.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "ui/kit/ChartColors.h"
#include "ui/kit/UiColors.h"
#include "visuals/engine/model/EngineKinematics.h"

namespace Torvane::UI {

namespace {

namespace Kinematics = Visuals::EngineKinematics;

constexpr float Pi = std::numbers::pi_v<float>;
constexpr double Degree = std::numbers::pi / 180;
constexpr Text ChipClasses[] = {"power", "exhaust", "intake", "compress"};
/// Cylinders of a row that are shown, and rotors.
constexpr std::size_t ShownInRow = 3;
constexpr int ShownRotors = 2;

bool HasFailed(const ChartContext& context) {
    return context.Ready && context.Frame->Damage.Present && context.Frame->Damage.Failed;
}

bool CutsFuel(const ChartContext& context) {
    return context.Ready && (context.Frame->EngineFlow.FuelCut || context.Frame->EngineFlow.LimiterFuelCut);
}

/// From upright, to the right, in radians. The banks are those of the shown cylinders.
float TiltOf(const ChartEngine& engine, std::size_t index, int bank) {
    const float side = index == 0 ? -1.0f : 1.0f;
    switch (engine.Arch) {
        case EngineArchitecture::Vee: return side * static_cast<float>(engine.BankAngleDeg * Degree / 2);
        case EngineArchitecture::Boxer: return side * Pi / 2;
        case EngineArchitecture::W: {
            const std::vector<double>& angles = engine.Spec->BankAngles;
            if (angles.size() == 4) return static_cast<float>(angles[static_cast<std::size_t>(std::min(3, bank))]);
            return (static_cast<float>(index) - 1.5f) * 0.42f;
        }
        default: return 0;
    }
}

bool HasBanks(const ChartEngine& engine) {
    return engine.Arch == EngineArchitecture::Vee || engine.Arch == EngineArchitecture::Boxer ||
           engine.Arch == EngineArchitecture::W;
}

/// Of the exhaust valves across the bore: outside, below in a boxer, and the intake valves between the banks.
float ExhaustSide(float tilt) { return tilt < 0 ? -1.0f : 1.0f; }

/// Wider at the crank.
void DrawRod(ChartMesh& mesh, Point small, Point big, float smallHalf, float bigHalf) {
    const Point along = big - small;
    const float length = along.Length();
    if (length < 0.001f) return;
    const Point across = Point{-along.Y, along.X} * (1 / length);
    mesh.FillQuad(small - across * smallHalf, small + across * smallHalf, big + across * bigHalf, big - across * bigHalf,
                  ChartColors::Steel.WithAlpha(0.92f));
}

}  // namespace

SectionChart::SectionChart() : ChartTile("四冲程剖面", "chart-tile--section") {
    Element& legend = Ui::Box("chart-legend chart-legend--strokes", Foot());
    for (std::size_t stroke = 0; stroke < _chips.size(); stroke++) {
        _chips[stroke] = &Ui::Box("chart-stroke-chip chart-stroke-chip--" + ChipClasses[stroke].Str(), legend);
        Ui::Text(ChartColors::StrokeNames[stroke], "chart-stroke-chip__text", *_chips[stroke]);
    }
    Ui::Show(Foot(), true);
    _fault = &Ui::Text("MECHANICAL FAULT · 机械故障", "chart-fault-badge", Canvas());
    Ui::Show(*_fault, false);
}

float SectionChart::DesiredHeight(float width) const { return std::clamp(width * 0.78f, 210.0f, 380.0f); }

void SectionChart::Add(int entry, const Text& name) {
    Unit& unit = _units[_count++];
    unit = {.Entry = entry};
    for (std::size_t stroke = 0; stroke < unit.Texts.size(); stroke++)
        unit.Texts[stroke] = name.Str() + " · " + ChartColors::StrokeNames[stroke].Str();
}

void SectionChart::OnEngine() {
    const ChartEngine& engine = *Engine();
    const auto labelOf = [&](int entry) { return engine.Entries[static_cast<std::size_t>(entry)].Label; };
    _count = 0;
    if (engine.Spec) {
        _bore = static_cast<float>(engine.Spec->Bore);
        _radius = static_cast<float>(engine.Spec->Radius);
        _deck = static_cast<float>(engine.Spec->DeckHeight);
    }
    if (engine.Rotary) {
        for (int rotor = 0; rotor < std::min(ShownRotors, engine.Rotors); rotor++)
            Add(rotor, engine.Banks[std::min(static_cast<std::size_t>(rotor), engine.Banks.size() - 1)].Name);
    } else if (HasBanks(engine)) {
        for (std::size_t bank = 0; bank < std::min(_units.size(), engine.Banks.size()); bank++)
            if (const std::vector<int>& entries = engine.Banks[bank].Entries; !entries.empty())
                Add(entries.front(), labelOf(entries.front()));
    } else {
        const std::vector<int>& row = engine.Banks.front().Entries;
        for (std::size_t i = 0; i < std::min(ShownInRow, row.size()); i++) Add(row[i], labelOf(row[i]));
    }
}

Point SectionChart::At(const Unit& unit, float x, float y) const {
    const float sine = std::sin(unit.Angle), cosine = std::cos(unit.Angle);
    return unit.Center + Point{x * cosine + y * sine, x * sine - y * cosine} * _scale;
}

void SectionChart::Box(ChartMesh& mesh, const Unit& unit, float x0, float y0, float x1, float y1, const Color& color) const {
    mesh.FillQuad(At(unit, x0, y0), At(unit, x1, y0), At(unit, x1, y1), At(unit, x0, y1), color);
}

void SectionChart::Layout(const Rect& area) {
    const ChartEngine& engine = *Engine();
    // The cranks of a row stand side by side, banks share theirs.
    const float pitch = HasBanks(engine) ? 0 : 1.32f * _bore;
    const auto offsetOf = [&](std::size_t i) { return pitch * (static_cast<float>(i) - static_cast<float>(_count - 1) / 2); };

    float left = 1e9f, right = -1e9f, top = -1.6f * _radius, bottom = 1.6f * _radius;
    _scale = 1;
    for (std::size_t i = 0; i < _count; i++) {
        Unit& unit = _units[i];
        unit.Angle = TiltOf(engine, i, engine.Entries[static_cast<std::size_t>(unit.Entry)].Bank);
        unit.Center = {offsetOf(i), 0};
        for (const float x : {-0.62f * _bore, 0.62f * _bore})
            for (const float y : {-1.5f * _radius, _deck + 0.42f * _bore}) {
                const Point corner = At(unit, x, y);
                left = std::min(left, corner.X);
                right = std::max(right, corner.X);
                top = std::min(top, corner.Y);
                bottom = std::max(bottom, corner.Y);
            }
    }
    // Room for the captions above
    _scale = std::min((area.Width - 28) / (right - left), (area.Height - 36) / (bottom - top));
    for (std::size_t i = 0; i < _count; i++)
        _units[i].Center = {area.Width / 2 + (offsetOf(i) - (left + right) / 2) * _scale, 18 - top * _scale};
}

void SectionChart::DrawStatic(ChartMesh& mesh, const Rect& area) {
    if (!Engine()->Spec || _count == 0) return;
    if (Engine()->Rotary) {
        DrawHousings(mesh, area);
        return;
    }
    Layout(area);
    for (const Unit& unit : Units())
        if (&unit == &_units[0] || unit.Center != _units[0].Center)
            mesh.FillCircle(unit.Center, 1.62f * _radius * _scale, ChartColors::Metal.WithAlpha(0.9f));
    for (Unit& unit : Units()) {
        DrawBlock(mesh, unit);
        const Point above = At(unit, 0, _deck + 0.56f * _bore);
        PlaceCaptions(unit, {std::clamp(above.X, 36.0f, std::max(36.0f, area.Width - 36)),
                             std::clamp(above.Y, 8.0f, std::max(8.0f, area.Height - 8))});
    }
    for (const Unit& unit : Units()) mesh.Ring(unit.Center, 0.44f * _radius * _scale, 1.2f, ChartColors::MetalEdge);
}

void SectionChart::DrawBlock(ChartMesh& mesh, const Unit& unit) const {
    const auto bottom = static_cast<float>(Engine()->Spec->BoreBottom);
    const float half = _bore / 2, wall = half + 0.1f * _bore, top = _deck + 0.34f * _bore;
    Box(mesh, unit, -wall, bottom, -half, _deck, ChartColors::MetalLight);
    Box(mesh, unit, half, bottom, wall, _deck, ChartColors::MetalLight);
    Box(mesh, unit, -half, bottom, half, _deck, ChartColors::Bore);
    Box(mesh, unit, -wall, _deck, wall, top, ChartColors::Metal);
    const float portBottom = _deck + 0.08f * _bore, portTop = _deck + 0.2f * _bore;
    const float side = ExhaustSide(unit.Angle);
    Box(mesh, unit, -side * wall, portBottom, -side * 0.55f * half, portTop, ChartColors::Intake.WithAlpha(0.35f));
    Box(mesh, unit, side * wall, portBottom, side * 0.55f * half, portTop, ChartColors::Exhaust.WithAlpha(0.35f));
    // The plug
    Box(mesh, unit, -0.09f * half, _deck + 0.02f * _bore, 0.09f * half, top + 0.06f * _bore, ChartColors::SteelDark);
    mesh.Line(At(unit, -wall, _deck), At(unit, wall, _deck), 1, ChartColors::MetalEdge);
}

void SectionChart::DrawDynamic(ChartMesh& mesh, const Rect& area, const ChartContext& context) {
    ShowStrokes(context);
    if (!Engine()->Spec || _count == 0) return;
    if (Engine()->Rotary) {
        for (const Unit& unit : Units()) DrawRotor(mesh, unit, context);
    } else {
        // The webs lie behind, or one would hide the rod of its neighbour on the same crank.
        for (const Unit& unit : Units()) DrawWeb(mesh, unit, context);
        for (const Unit& unit : Units()) DrawCylinder(mesh, unit, context);
        for (const Unit& unit : Units()) mesh.FillCircle(unit.Center, 0.38f * _radius * _scale, ChartColors::Steel);
    }
    if (HasFailed(context)) DrawFault(mesh, area, context);
}

double SectionChart::EnergyOf(int entry, const ChartContext& context) const {
    const auto index = static_cast<std::size_t>(entry);
    return context.Ready && entry >= 0 && index < context.Frame->Cylinders.size() ? context.Frame->Cylinders[index].Energy : 0.6;
}

void SectionChart::DrawCylinder(ChartMesh& mesh, const Unit& unit, const ChartContext& context) const {
    const Visuals::EngineVisualSpec& spec = *Engine()->Spec;
    const auto height = static_cast<float>(spec.CompressionHeight);
    const float half = _bore / 2;
    const double phase = PhaseOf(unit, context.Crank);
    const int stroke = ChartEngine::StrokeOf(phase);
    const auto pose = Kinematics::SliderCrankPose(std::fmod(phase, 360) * Degree, spec.Radius, spec.Rod);
    const float pin = static_cast<float>(pose.PistonY), crown = pin + height;
    const double pulse =
        context.Running && !CutsFuel(context) ? Kinematics::CombustionPulse(phase, EnergyOf(unit.Entry, context)) : 0;

    float gas = 0.14f;
    if (stroke == ChartColors::Strokes::Power) gas = 0.16f + 0.6f * Share(pulse);
    if (stroke == 3) gas = 0.12f + 0.22f * static_cast<float>(std::fmod(phase, 180) / 180);
    if (!context.Turning) gas *= 0.6f;
    Box(mesh, unit, -half, crown, half, _deck, ChartColors::Stroke(stroke).WithAlpha(gas));
    if (pulse > 0.05)
        mesh.Glow(At(unit, 0, _deck - 0.12f * _bore), 0.55f * _bore * _scale,
                  ChartColors::HotWhite.WithAlpha(0.7f * Share(pulse)));

    const float valve = ExhaustSide(unit.Angle) * 0.46f * half;
    DrawValve(mesh, unit, -valve, Kinematics::ValveLift(phase, Kinematics::IntakeOpen, Kinematics::IntakeClose),
              ChartColors::Intake);
    DrawValve(mesh, unit, valve, Kinematics::ValveLift(phase, Kinematics::ExhaustOpen, Kinematics::ExhaustClose),
              ChartColors::Exhaust);

    const float side = 0.95f * half;
    Box(mesh, unit, -side, pin - 0.95f * height, side, crown, ChartColors::Steel);
    mesh.Line(At(unit, -side, crown), At(unit, side, crown), 2, ChartColors::Stroke(stroke).WithAlpha(0.95f));
    for (const float groove : {0.16f, 0.32f}) {
        const float y = crown - groove * height;
        mesh.Line(At(unit, -side, y), At(unit, side, y), 1, ChartColors::SteelDark);
    }

    const Point small = At(unit, 0, pin), big = At(unit, static_cast<float>(pose.PinX), static_cast<float>(pose.PinY));
    DrawRod(mesh, small, big, 0.075f * _bore * _scale, 0.12f * _bore * _scale);
    mesh.FillCircle(small, 0.07f * _bore * _scale, ChartColors::SteelDark);
    const float journal = 0.115f * _bore * _scale;
    mesh.FillCircle(big, journal, ChartColors::SteelDark);
    mesh.Ring(big, journal, 1.2f, &unit == &_units[0] ? UiColors::Accent : ChartColors::MetalEdge);
}

void SectionChart::DrawValve(ChartMesh& mesh, const Unit& unit, float x, double lift, const Color& color) const {
    const float head = _deck - 0.16f * static_cast<float>(lift) * _bore;
    const Color shown = lift > 0.02 ? color : color.WithAlpha(0.45f);
    mesh.Line(At(unit, x, head), At(unit, x, _deck + 0.3f * _bore), std::max(0.03f * _bore * _scale, 1.2f), shown);
    Box(mesh, unit, x - 0.13f * _bore, head - 0.025f * _bore, x + 0.13f * _bore, head + 0.02f * _bore, shown);
}

void SectionChart::DrawWeb(ChartMesh& mesh, const Unit& unit, const ChartContext& context) const {
    const float radius = _radius * _scale;
    const auto throwAngle = static_cast<float>(PhaseOf(unit, context.Crank) * Degree) + unit.Angle - Pi / 2;
    const Point pin = unit.Center + Point{std::cos(throwAngle), std::sin(throwAngle)} * radius;
    mesh.FillSector(unit.Center, 1.32f * radius, throwAngle + Pi - 0.75f, throwAngle + Pi + 0.75f, ChartColors::MetalLight);
    mesh.Line(unit.Center, pin, 0.55f * radius, ChartColors::MetalLight);
}

void SectionChart::DrawFault(ChartMesh& mesh, const Rect& area, const ChartContext& context) const {
    const ChartEngine& engine = *Engine();
    const Unit* broken = &_units[0];
    if (const std::optional<double> cylinder = context.Frame->Damage.SelectedCylinder; cylinder && !engine.Rotary)
        for (std::size_t i = 0; i < _count; i++)
            if (engine.Entries[static_cast<std::size_t>(_units[i].Entry)].Cyl == std::trunc(*cylinder)) broken = &_units[i];
    const Point center = engine.Rotary ? broken->Center : At(*broken, 0, 0.72f * _deck);
    const float size = std::min(area.Width, area.Height);
    const float pulse = 0.7f + 0.3f * static_cast<float>(std::sin(6 * context.Time));
    mesh.Glow(center, 0.42f * size, UiColors::Danger.WithAlpha(0.34f * pulse));

    for (int i = 0; i < 4; i++) {
        const auto n = static_cast<float>(i);
        const float direction = 1.53f * n - 2.48f + 0.18f * std::sin(5.7f * n), length = size * (0.12f + 0.025f * n);
        const Point along{std::cos(direction), std::sin(direction)};
        std::array<Point, 4> crack;
        crack[0] = center;
        for (std::size_t j = 1; j < crack.size(); j++) {
            const auto step = static_cast<float>(j);
            const float jitter = 0.018f * size * std::sin(2.17f * (3 * n + 3 + (step - 1) * (n + 1)));
            crack[j] = center + along * (length * step / 3) + Point{-along.Y, along.X} * jitter;
        }
        mesh.Polyline(crack, 1.6f, UiColors::Danger.WithAlpha(0.6f + 0.3f * pulse));
    }
    for (int i = 0; i < 7; i++) {
        const float shard = std::max(size * (0.012f + 0.008f * static_cast<float>(i % 2)), 2.0f),
                    direction = 2.21f * static_cast<float>(i) + 0.34f, away = size * (0.12f + 0.05f * static_cast<float>(i % 3));
        const Point at = center + Point{std::cos(direction), std::sin(direction)} * away;
        mesh.FillTriangle(at + Point{0, -shard}, at + Point{shard, 0.45f * shard}, at + Point{-0.75f * shard, 0.7f * shard},
                          (i % 2 == 0 ? UiColors::Danger : UiColors::Warn).WithAlpha(0.8f));
    }
}

void SectionChart::PlaceCaptions(Unit& unit, Point at) {
    for (std::size_t stroke = 0; stroke < unit.Texts.size(); stroke++) {
        unit.Captions[stroke] =
            &Labels().Place(unit.Texts[stroke], at.X, at.Y, ChartLabels::Align::Center, "chart__label--strong");
        unit.Captions[stroke]->Set(StyleProperty::Opacity, static_cast<int>(stroke) == unit.Stroke ? 1 : 0);
    }
}

void SectionChart::ShowStroke(Unit& unit, int stroke) {
    if (stroke == unit.Stroke) return;
    const auto show = [&](int which, float opacity) {
        if (Label* caption = unit.Captions[static_cast<std::size_t>(which)]) caption->Set(StyleProperty::Opacity, opacity);
    };
    show(unit.Stroke, 0);
    show(stroke, 1);
    unit.Stroke = stroke;
}

void SectionChart::ShowStrokes(const ChartContext& context) {
    std::array<bool, Strokes> live{};
    for (Unit& unit : Units()) {
        // A rotor's chamber goes through its work while the shaft turns once.
        const int stroke = ChartEngine::StrokeOf(PhaseOf(unit, context.Crank) * (Engine()->Rotary ? 2 : 1));
        ShowStroke(unit, stroke);
        live[static_cast<std::size_t>(stroke)] = true;
    }
    for (std::size_t stroke = 0; stroke < live.size(); stroke++)
        _chips[stroke]->Set(StyleProperty::Opacity, live[stroke] ? 1 : 0.4f);
}

void SectionChart::TickText(const ChartContext& context) {
    if (!Engine()) return;
    const bool failed = HasFailed(context);
    Ui::Show(*_fault, failed);
    SetMeta(failed             ? Text("故障 · 等待维修")
            : !context.Ready   ? Text("等待仿真")
            : context.Coasting ? Text("惯性滑行")
            : context.Turning  ? Text("按真实曲轴角")
                               : Text("静止"));
}

}  // namespace Torvane::UI
