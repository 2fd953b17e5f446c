#include "ui/kit/Collapsible.h"

namespace Torvane::UI {

Collapsible::Collapsible(const std::optional<Text>& eyebrow, const Text& title, bool expanded)
    : Element("collapsible card"), Content(Ui::Box("collapsible__content", *this)) {
    Element& header = Ui::Box("collapsible__header", *this);
    header.SendToBack();
    Element& titles = Ui::Box("card__titles", header);
    if (eyebrow) Ui::Text(*eyebrow, "eyebrow", titles);
    Ui::Text(title, "card__title", titles);
    Ui::Layer("collapsible__chevron", header);
    header.On(EventType::Click, [this](UiEvent&) { SetExpanded(!_expanded); });
    SetExpanded(expanded);
}

void Collapsible::SetExpanded(bool expanded) {
    _expanded = expanded;
    SetClass("is-expanded", expanded);
    Ui::Show(Content, expanded);
    Toggled(expanded);
}

}  // namespace Torvane::UI
