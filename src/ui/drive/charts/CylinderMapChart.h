#pragma once

#include <array>

#include "ui/drive/charts/ChartTile.h"
#include "ui/kit/NumberLabel.h"

namespace Torvane::UI {

/// The engine from above: in every bore how hot it is, its stroke and how far it got, what fires, and what is cut or damaged.
/// Under it temperature, air and wear.
class CylinderMapChart : public ChartTile {
public:
    CylinderMapChart();

    void TickText(const ChartContext& context) override;

protected:
    float DesiredHeight(float width) const override;
    void OnEngine() override;
    void DrawStatic(ChartMesh& mesh, const Rect& area) override;
    void DrawDynamic(ChartMesh& mesh, const Rect& area, const ChartContext& context) override;

private:
    /// A cylinder, or a rotor with all that fires in it.
    struct Cell {
        std::vector<int> Entries;
        Text Name;
        Point Center;
    };
    /// What a cell shows at a moment.
    struct Reading {
        /// The entry that fired last.
        int Entry = 0;
        /// The time since then, as a share of that to the next firing.
        double Progress = 0;
        double Temperature = 0, Energy = 0;  ///< K, heat released
        bool Cut = false, Damaged = false, Broken = false;
    };
    struct Part {
        Label* Name;
        Element* Fill;
        NumberLabel* Value;
    };

    Part AddPart(Element& module);
    std::size_t LongestRow() const;
    Reading Read(const Cell& cell, const ChartContext& context) const;
    void DrawCell(ChartMesh& mesh, const Cell& cell, const ChartContext& context) const;
    void ShowWear(const ChartContext& context);

    /// A row for each bank; rotors stand in one.
    std::vector<std::vector<Cell>> _rows;
    float _radius = 5;
    Label* _order;
    Element* _temperatureModule;
    NumberLabel* _temperature;
    Label* _temperatureNote;
    Label* _induction;
    Label* _air;
    NumberLabel* _boost;
    NumberLabel* _throttle;
    Element* _airFill;
    std::array<Part, 3> _parts;
    Label* _lifeNote;
};

}  // namespace Torvane::UI
