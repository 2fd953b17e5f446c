#pragma once

#include <optional>
#include <vector>

#include "ui/kit/ParamRow.h"
#include "ui/kit/SegmentedControl.h"
#include "ui/kit/TextInput.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

/// Rebuilds the engine itself, from its cylinders to its fuel, and sums up what becomes of it. The tuning tables say which
/// fields there are.
class OpenTuningCard : public Element {
public:
    explicit OpenTuningCard(TuneSession& session);

    void Refresh();

private:
    struct NumberRow {
        Text Key;
        JsonValue Definition;
        ParamRow* Row;
    };
    struct ChoiceRow {
        Text Key;
        Element* Box;
        SegmentedControl* Choices;
        Label* Note;  ///< null without one
        Label* Error;
    };

    void AddActions();
    void AddParameters();
    void AddName(const JsonValue& definition, Element& grid);
    void AddChoice(const JsonValue& definition, Element& grid);
    void AddNumber(const JsonValue& definition, Element& grid);
    void AddRotors(Element& grid);

    NumberRow& Number(std::string_view key);
    ChoiceRow& Choice(std::string_view key);

    void CommitName(const Text& text);
    void CommitNumber(const NumberRow& field, const Text& text);
    void CommitRotors(const Text& text);

    /// A rotary engine has rotors in place of cylinders, and other words for their dimensions.
    void ShowRotaryFields(bool rotary);
    void ShowDieselFields(bool diesel);
    void ShowSummary(bool rotary, const std::string& layout);

    TuneSession& _session;
    Label* _status;
    std::vector<NumberRow> _numbers;
    std::vector<ChoiceRow> _choices;
    TextInput* _name = nullptr;
    Label* _nameError = nullptr;
    ParamRow* _rotors = nullptr;
    /// The texts that the tables have; a rotary engine gets others.
    Text _inlineLabel, _layoutNote;

    Label* _headline;
    Label* _detail;
    Label* _rendering;
    Label* _warning;
    Label* _danger;
};

}  // namespace Torvane::UI
