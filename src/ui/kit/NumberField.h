#pragma once

#include <string>

#include "base/Event.h"
#include "platform/ui/TextField.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// A box for a typed number. It hands on the typed text: its owner makes a number of it and judges it.
class NumberField : public Element {
public:
    /// A field without a unit where that text is empty.
    explicit NumberField(const Text& unit = {}, bool allowEmpty = false);

    Platform::TextField& Input;
    /// The field may stay empty; otherwise it gets its last text back.
    bool AllowEmpty;
    /// Once for an edit that changed the text.
    Event<Text> Committed;

    bool IsEditing() const { return _editing; }
    /// What was last shown or committed.
    const Torvane::Text& GetText() const { return _shown; }
    /// Tells nobody, and never replaces what the user is typing.
    void SetText(const Text& text);
    void SetError(bool error) { SetClass("is-error", error); }

    /// The shortest text of a number with at most so many decimals; empty for one that is not finite.
    static std::string Format(double value, int maxDecimals);

private:
    void Commit(std::string_view typed);

    Text _shown;
    bool _editing = false;
};

}  // namespace Torvane::UI
