#include "ui/session/pages/ReinforcementCard.h"

#include "tuning/catalogue/TuningCatalog.h"
#include "tuning/model/TuningModel.h"
#include "ui/kit/PageText.h"

namespace Torvane::UI {

using PageText::Member;

ReinforcementCard::ReinforcementCard(TuneSession& session) : Element("card reinforcement-card"), _session(session) {
    Ui::CardHead("结构强化", *this);
    Element& box = Ui::Box("invincible", *this);
    Element& text = Ui::Box("invincible__text", box);
    Ui::Text("一键无敌强化", "invincible__title", text);
    _invincibleStatus = &Ui::Text("", "invincible__status", text);
    _invincible = &box.Make<SwitchToggle>();
    _invincible->Changed.Add([this](bool on) { _session.SetInvincible(on); });

    Element& grid = Ui::Box("param-grid", *this);
    for (const JsonValue& definition : _session.Model().Catalog.ReinforcementDefinitions().Items()) {
        const Text key = Member(definition, "key");
        ParamRow& row = grid.Make<ParamRow>(Member(definition, "label"), "x", 1, 5, 0.1, Member(definition, "help"));
        row.Committed.Add([this, key, &row](const Text& typed) {
            const std::optional<Text> refusal = _session.CommitReinforcement(key, typed);
            row.SetError(refusal);
            if (refusal) row.SetValue(_session.Reinforcement().Get(key));
        });
        _rows.emplace_back(key, &row);
    }
}

void ReinforcementCard::Refresh() {
    const Tuning::Reinforcement& reinforcement = _session.Reinforcement();
    for (const auto& [key, row] : _rows) row->SetValue(reinforcement.Get(key));
    const bool on = _session.Invincible();
    _invincible->SetValue(on);
    if (_session.HasDraft() && on != reinforcement.InvinciblePackage)
        Ui::Set(*_invincibleStatus, on ? "将在重新载入后开启无敌强化" : "将在重新载入后关闭无敌强化");
    else if (on)
        Ui::Set(*_invincibleStatus, "无敌强化已开启：发动机与变速箱永久保护，启动时不再询问风险");
    else
        Ui::Set(*_invincibleStatus, _session.DraftMode() ? "独立强化倍率正常生效 · 运行中切换会存为草稿，熄火重载后生效"
                                                         : "独立强化倍率正常生效 · 开启时同时修复发动机与变速箱");
}

}  // namespace Torvane::UI
