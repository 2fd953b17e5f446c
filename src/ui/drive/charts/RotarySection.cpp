#include <algorithm>
#include <cmath>
#include <numbers>

#include "ui/drive/charts/SectionChart.h"
#include "ui/kit/ChartColors.h"
#include "ui/kit/UiColors.h"
#include "visuals/engine/model/EngineKinematics.h"

namespace Torvane::UI {

namespace {

namespace Kinematics = Visuals::EngineKinematics;

constexpr float Pi = std::numbers::pi_v<float>;
constexpr double Degree = std::numbers::pi / 180;
/// Of the drawn housing to the rotor in it.
constexpr float HousingSize = 1.04f;

}  // namespace

int SectionChart::LastFired(int rotor, double crank) const {
    const ChartEngine& engine = *Engine();
    int last = -1;
    for (int i = 0; i < engine.Count(); i++)
        if (engine.Entries[static_cast<std::size_t>(i)].Bank == rotor &&
            (last < 0 || engine.Phase(i, crank) < engine.Phase(last, crank)))
            last = i;
    return last;
}

double SectionChart::PhaseOf(const Unit& unit, double crank) const {
    if (!Engine()->Rotary) return Engine()->Phase(unit.Entry, crank);
    const int fired = LastFired(unit.Entry, crank);
    return fired < 0 ? 720 : std::fmod(Engine()->Phase(fired, crank), 360);
}

void SectionChart::DrawHousings(ChartMesh& mesh, const Rect& area) {
    const Visuals::EngineVisualSpec& spec = *Engine()->Spec;
    const auto radius = static_cast<float>(RotorRadius(spec)), eccentricity = static_cast<float>(spec.Eccentricity);
    const float cell = area.Width / static_cast<float>(_count), reach = radius + 1.4f * eccentricity;
    _scale = std::min(0.4f * cell / reach, 0.44f * (area.Height - 40) / reach);
    const float size = radius * _scale, waist = (HousingSize * radius - eccentricity) * _scale;
    for (std::size_t i = 0; i < _count; i++) {
        Unit& unit = _units[i];
        unit.Center = {cell * (static_cast<float>(i) + 0.5f), area.Height / 2 - 6};
        std::array<Point, 44> outline;
        for (std::size_t j = 0; j < outline.size(); j++) {
            const double angle = Kinematics::Tau * static_cast<double>(j) / static_cast<double>(outline.size());
            const auto at = Kinematics::RotaryHousingPoint(angle, static_cast<double>(HousingSize * radius), spec.Eccentricity);
            outline[j] = unit.Center + Point{static_cast<float>(at.X), static_cast<float>(at.Y)} * _scale;
        }
        mesh.FillConvex(outline, ChartColors::Bore);
        mesh.Polyline(outline, std::max(0.1f * size, 3.0f), ChartColors::MetalLight, true);

        // The rotor turns clockwise: from the plugs its flank reaches the exhaust port below, then the intake port.
        mesh.FillCircle(unit.Center + Point{-waist, 0.45f * size}, 0.09f * size, ChartColors::Exhaust.WithAlpha(0.8f));
        mesh.FillCircle(unit.Center + Point{-waist, -0.45f * size}, 0.09f * size, ChartColors::Intake.WithAlpha(0.8f));
        for (const float y : {-0.16f, 0.16f})
            mesh.FillRect({unit.Center.X + waist, unit.Center.Y + y * size - 2, 0.18f * size, 4}, ChartColors::SteelDark);
        PlaceCaptions(unit,
                      {unit.Center.X, std::min(area.Height - 9, unit.Center.Y + (radius + 2 * eccentricity) * _scale + 14)});
    }
}

void SectionChart::DrawRotor(ChartMesh& mesh, const Unit& unit, const ChartContext& context) const {
    const ChartEngine& engine = *Engine();
    const auto radius = static_cast<float>(RotorRadius(*engine.Spec)),
               eccentricity = static_cast<float>(engine.Spec->Eccentricity);
    double shaft = 0;
    if (context.Ready) shaft = context.Frame->RotaryVisualDegrees;
    if (context.Ready && shaft == 0) shaft = context.Frame->DisplayCrankDegrees;
    // A chamber is smallest, and at the plugs, when it fires.
    const int fired = LastFired(unit.Entry, context.Crank);
    if (fired >= 0) shaft -= engine.Entries[static_cast<std::size_t>(fired)].Deg;
    const auto pose = Kinematics::RotaryPose(shaft * Degree, engine.Spec->Eccentricity);
    const Point center = unit.Center + Point{static_cast<float>(pose.X), static_cast<float>(pose.Y)} * _scale;

    constexpr int PointsOfFlank = 10;
    std::array<Point, 3 * PointsOfFlank> outline;
    for (std::size_t i = 0; i < outline.size(); i++) {
        const float apex = static_cast<float>(pose.Angle) + 2 * Pi / 3 * static_cast<float>(i / PointsOfFlank),
                    t = static_cast<float>(i % PointsOfFlank) / PointsOfFlank;
        const Point from{std::cos(apex), std::sin(apex)}, to{std::cos(apex + 2 * Pi / 3), std::sin(apex + 2 * Pi / 3)};
        const Point straight = from + (to - from) * t;
        outline[i] = center + straight * ((1 + 0.16f * std::sin(Pi * t) / straight.Length()) * radius * _scale);
    }
    mesh.FillConvex(outline, ChartColors::Steel.WithAlpha(0.95f));
    mesh.Polyline(outline, 1.2f, ChartColors::SteelDark, true);
    mesh.FillCircle(center, 2.2f * eccentricity * _scale, ChartColors::MetalLight);
    const float journal = 1.1f * eccentricity * _scale;
    mesh.FillCircle(unit.Center, journal, ChartColors::SteelDark);
    mesh.Ring(unit.Center, journal, 1.2f, unit.Entry == 0 ? UiColors::Accent : ChartColors::MetalEdge);

    if (!context.Running) return;
    const double pulse = Kinematics::CombustionPulse(2 * PhaseOf(unit, context.Crank), EnergyOf(fired, context));
    if (pulse > 0.04)
        mesh.Glow(unit.Center + Point{0.78f * (radius + eccentricity) * _scale, 0}, 0.75f * radius * _scale,
                  ChartColors::Power.WithAlpha(0.75f * static_cast<float>(std::min(pulse, 1.0))));
}

}  // namespace Torvane::UI
