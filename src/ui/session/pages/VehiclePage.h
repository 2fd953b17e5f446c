#pragma once

#include <vector>

#include "ui/kit/ChoiceGrid.h"
#include "ui/kit/ParamRow.h"
#include "ui/kit/SegmentedControl.h"
#include "ui/session/pages/SessionStamp.h"

namespace Torvane::UI {

class DraftBar;
class PressButton;

/// The page for everything around the engine: gearbox, vehicle, road and the body that the car has on the track.
class VehiclePage : public Element {
public:
    VehiclePage(DriveController& controller, TuneSession& session);

    /// Once a displayed frame, while the page is shown.
    void Tick(float seconds);

    /// Shows the tune as it is.
    void RefreshFields();
    void RefreshBody();
    /// Goes back to the factory's gearbox and vehicle, or to its ratios only.
    void Reset(bool ratiosOnly);

    ChoiceGrid& Body() const { return *_body; }
    const Text& BodyMetaText() const { return _bodyMeta->GetText(); }
    PressButton& ResetAll() const { return *_resetAll; }
    PressButton& ResetRatios() const { return *_resetRatios; }

private:
    struct Parameter {
        Text Key;
        JsonValue Definition;
        ParamRow* Row;
    };
    struct Gear {
        Element* Box;
        NumberField* Ratio;
        Label* Total;
        Label* Speed;
        Label* Error;
    };

    void AddVehicleCard(Element& column);
    void AddParameter(const JsonValue& definition, Element& grid);
    void AddRatioCard(Element& column);
    void AddGear();
    void AddRoadCard(Element& column);
    void AddBodyCard(Element& column);

    void CommitRatio(int index, const Text& text);

    void ShowParameter(const Parameter& parameter);
    void ShowGears();
    void ShowRoad();

    DriveController& _drive;
    TuneSession& _session;
    DraftBar* _bar;
    PressButton* _resetAll;
    PressButton* _resetRatios;
    Label* _engineLine;
    SegmentedControl* _mode;
    std::vector<Parameter> _parameters;
    Label* _summary;
    Element* _ratioGrid;
    /// The rows of the gears, as many as were ever needed; those too many are hidden.
    std::vector<Gear> _gears;
    Label* _ratioSummary;
    ChoiceGrid* _road;
    ParamRow* _roadLoad;
    Label* _roadNote;
    ChoiceGrid* _body;
    Label* _bodyMeta;

    /// What the page showed last.
    SessionStamp _shown;
};

}  // namespace Torvane::UI
