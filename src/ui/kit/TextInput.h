#pragma once

#include "base/Event.h"
#include "platform/ui/TextField.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// A box for free text.
class TextInput : public Element {
public:
    /// A length of 0 is without limit. A delayed one tells a change at the end of the edit, not with every key.
    explicit TextInput(const Text& placeholder, int maxLength = 0, bool delayed = false);

    Platform::TextField& Field;

    Event<Text> Changed;
    /// Return was struck.
    Event<Text> Submitted;

    const Text& Value() const { return Field.Value(); }
    /// Tells nobody.
    void SetValue(const Text& value);

private:
    void ShowPlaceholder() { Ui::Show(_placeholder, Value().Empty() && !HasClass("is-focused")); }

    Label& _placeholder;
};

}  // namespace Torvane::UI
