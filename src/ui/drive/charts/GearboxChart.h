#pragma once

#include <span>
#include <vector>

#include "ui/drive/charts/ChartTile.h"
#include "ui/kit/NumberLabel.h"
#include "ui/kit/PressButton.h"

namespace Torvane::UI {

/// How the power goes through clutch and gears, and what is left of them. A broken gearbox is repaired here.
class GearboxChart : public ChartTile {
public:
    explicit GearboxChart(DriveController& controller);

    /// Ratios by gear number; element 0 is neutral.
    void SetGears(std::span<const double> ratios, int forwardGears, double finalDrive);
    void TickText(const ChartContext& context) override;

    PressButton& RepairButton() const { return *_repair; }

protected:
    float DesiredHeight(float width) const override;
    void DrawStatic(ChartMesh& mesh, const Rect& area) override;
    void DrawDynamic(ChartMesh& mesh, const Rect& area, const ChartContext& context) override;

private:
    /// The two wheels of a gear.
    struct Pair {
        /// The gear's ratio as it is drawn.
        double Ratio = 1;
        Text Line;
        float X = 0;
        // Radii on the input and on the output shaft
        float In = 0, Out = 0;
    };
    struct Health {
        Element* Chip;
        Label* Value;

        void Show(double wear, bool failed) const;
    };

    Health AddHealth(const Text& name, Element& row);
    /// The pair of wheels that drives; null in neutral.
    const Pair* Selected() const;
    void DrawClutch(ChartMesh& mesh, const ChartContext& context, bool failed) const;

    DriveController& _controller;
    std::vector<Pair> _pairs;
    float _inputY = 0, _outputY = 0;
    Health _gears, _clutchHealth;
    NumberLabel* _clutch;
    NumberLabel* _slip;
    Label* _line;
    PressButton* _repair;
    Label* _badge;
    /// What broke, and the line that says so.
    Text _fault, _broken;
};

}  // namespace Torvane::UI
