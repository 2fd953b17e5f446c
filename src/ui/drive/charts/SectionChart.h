#pragma once

#include <array>
#include <span>

#include "ui/drive/charts/ChartTile.h"

namespace Torvane::UI {

/// A cut through the running engine at its real crank angle: one cylinder of each bank, the first few of a row, or two rotors,
/// each with its stroke.
class SectionChart : public ChartTile {
public:
    SectionChart();

    void TickText(const ChartContext& context) override;

protected:
    float DesiredHeight(float width) const override;
    void OnEngine() override;
    void DrawStatic(ChartMesh& mesh, const Rect& area) override;
    void DrawDynamic(ChartMesh& mesh, const Rect& area, const ChartContext& context) override;

private:
    static constexpr int Strokes = 4;

    /// A cylinder, or a rotor in its housing.
    struct Unit {
        /// What fires; for a rotor its number.
        int Entry = 0;
        /// Of the cylinder's axis from upright, to the right, in radians.
        float Angle = 0;
        /// Of the crank, or of the housing.
        Point Center;
        /// The name with each stroke. All lie at the same place, one can be seen.
        std::array<Text, Strokes> Texts;
        std::array<Label*, Strokes> Captions{};
        int Stroke = 0;
    };

    void Add(int entry, const Text& name);
    std::span<Unit> Units() { return {_units.data(), _count}; }
    /// Since the cylinder fired, or since a chamber of the rotor did.
    double PhaseOf(const Unit& unit, double crank) const;
    /// The chamber of a rotor that fired last; -1 without one.
    int LastFired(int rotor, double crank) const;
    double EnergyOf(int entry, const ChartContext& context) const;

    // A cylinder's own measures: x across the bore, y from the crank along its axis.
    Point At(const Unit& unit, float x, float y) const;
    void Box(ChartMesh& mesh, const Unit& unit, float x0, float y0, float x1, float y1, const Color& color) const;
    void Layout(const Rect& area);
    void DrawBlock(ChartMesh& mesh, const Unit& unit) const;
    /// The crank's arm and counterweight.
    void DrawWeb(ChartMesh& mesh, const Unit& unit, const ChartContext& context) const;
    void DrawCylinder(ChartMesh& mesh, const Unit& unit, const ChartContext& context) const;
    void DrawValve(ChartMesh& mesh, const Unit& unit, float x, double lift, const Color& color) const;

    void DrawHousings(ChartMesh& mesh, const Rect& area);
    void DrawRotor(ChartMesh& mesh, const Unit& unit, const ChartContext& context) const;

    void PlaceCaptions(Unit& unit, Point at);
    /// In words what is drawn, so both change together.
    void ShowStrokes(const ChartContext& context);
    static void ShowStroke(Unit& unit, int stroke);
    void DrawFault(ChartMesh& mesh, const Rect& area, const ChartContext& context) const;

    std::array<Unit, 4> _units;
    std::size_t _count = 0;
    // The engine's own measures: bore, crank radius, and how far the deck is from the crank
    float _bore = 1, _radius = 1, _deck = 1;
    /// Points for one of them.
    float _scale = 1;
    std::array<Element*, Strokes> _chips;
    Label* _fault;
};

}  // namespace Torvane::UI
