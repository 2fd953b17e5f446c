#include "ui/session/pages/EngineCard.h"

#include "tuning/model/TuningModel.h"
#include "ui/kit/PressButton.h"
#include "ui/session/DriveController.h"

namespace Torvane::UI {

EngineCard::EngineCard(TuneSession& session, std::function<void()> openGarage) : Element("card engine-card"), _session(session) {
    Element& head = Ui::Box("engine-card__head", *this);
    Element& titles = Ui::Box("engine-card__titles", head);
    _name = &Ui::Text("", "engine-card__name", titles);
    _spec = &Ui::Text("", "engine-card__spec", titles);
    PressButton& garage = head.Make<PressButton>("发动机车库 · 选择发动机", "primary", "engine-card__garage");
    garage.Clicked.Add(std::move(openGarage));
    _pending = &Ui::Text("", "tag tag--warn engine-card__pending", *this);
    Element& list = Ui::Box("info-list", *this);
    const std::array<Text, 5> labels = {"当前构型", "实算排量", "进气形式", "运行红线", "来源"};
    for (std::size_t i = 0; i < labels.size(); ++i) {
        Element& row = Ui::Box("info-list__row", list);
        Ui::Text(labels[i], "info-list__label", row);
        _facts[i] = &Ui::Text("—", "info-list__value", row);
    }
}

void EngineCard::Refresh() {
    const EngineInfo& engine = _session.Controller.Engine;
    Ui::Set(*_name, engine.Name);
    Ui::Set(*_spec, engine.Spec);
    const std::array texts = {&engine.ConfigText, &engine.DisplacementText, &engine.InductionText, &engine.RedlineText,
                              &engine.SourceText};
    for (std::size_t i = 0; i < texts.size(); ++i) Ui::Set(*_facts[i], *texts[i]);

    const TuneSession::StructuralDraft* draft = _session.Draft();
    const bool other = draft && draft->EngineId != _session.Model().State.EngineType;
    if (other) Ui::Set(*_pending, "待应用：" + _session.EngineName(draft->EngineId).Str());
    Ui::Show(*_pending, other);
}

}  // namespace Torvane::UI
