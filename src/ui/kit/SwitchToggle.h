#pragma once

#include <optional>

#include "base/Event.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// On or off, with or without a caption.
class SwitchToggle : public Element {
public:
    explicit SwitchToggle(const std::optional<Text>& label = {});

    /// The new state.
    Event<bool> Changed;

    bool Value() const { return _value; }
    void SetValue(bool on, bool notify = false);

private:
    bool _value = false;
};

}  // namespace Torvane::UI
