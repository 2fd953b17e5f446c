#include "ui/kit/ChartLabels.h"

namespace Torvane::UI {

Label& ChartLabels::Place(const Text& text, float x, float y, Align align, const Text& extraClass) {
    if (_used == _labels.size()) {
        Label& made = Ui::Text({}, "chart__label", _layer);
        made.Set(StyleProperty::Position, Platform::Position::Absolute);
        _labels.push_back(&made);
        _extraClasses.emplace_back();
    }
    Label& label = *_labels[_used];
    Text& formerClass = _extraClasses[_used++];
    label.SetText(text);
    if (extraClass != formerClass) {
        if (!formerClass.Empty()) label.RemoveClass(formerClass);
        if (!extraClass.Empty()) label.AddClass(extraClass);
        formerClass = extraClass;
    }
    label.Set(StyleProperty::Left, x);
    label.Set(StyleProperty::Top, y);
    label.SetTranslate(Percent(align == Align::Left ? 0 : align == Align::Center ? -50 : -100), Percent(-50));
    Ui::Show(label, true);
    return label;
}

void ChartLabels::End() {
    for (std::size_t i = _used; i < _labels.size(); ++i) Ui::Show(*_labels[i], false);
}

}  // namespace Torvane::UI
