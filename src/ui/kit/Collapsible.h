#pragma once

#include <optional>

#include "base/Event.h"
#include "ui/kit/Ui.h"

namespace Torvane::UI {

/// A card whose content folds away under its head.
class Collapsible : public Element {
public:
    Collapsible(const std::optional<Text>& eyebrow, const Text& title, bool expanded);

    Element& Content;

    /// Told with every call of SetExpanded.
    Event<bool> Toggled;

    bool Expanded() const { return _expanded; }
    void SetExpanded(bool expanded);

private:
    bool _expanded = false;
};

}  // namespace Torvane::UI
