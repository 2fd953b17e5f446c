#include "ui/session/pages/ExhaustCard.h"

#include "physics/values/Js.h"
#include "tuning/model/TuningModel.h"

namespace Torvane::UI {

namespace {

struct Choice {
    Text Id, Label, Detail;
};

// The lengths are those of the tuning tables.
constexpr Choice Headers[] = {
    {"stock", "原厂头段", "0.49 m"},
    {"equal", "等长长头段", "0.74 m · 高转"},
    {"unequal", "非等长头段", "0.48 m · 粗犷"},
    {"race", "短管赛用头段", "0.35 m · 尖锐"},
    {"stepped", "阶梯式 4-1 长头段", "0.68 m"},
    {"triy", "Tri-Y 4-2-1 头段", "0.61 m · 中段"},
    {"crossover", "180° 交叉头段", "0.82 m · 顺滑"},
    {"catted", "高流量三元头段", "0.55 m · 收敛"},
};

constexpr Choice Tails[] = {
    {"stock", "原厂双路径", "均衡"},         {"hpipe", "H 管四出", "低沉饱满"},         {"xpipe", "X 管交叉", "清亮高频"},
    {"race", "短直通 / 侧出", "响亮放炮"},   {"equal", "等长双集气", "整齐"},           {"valved", "阀门运动尾段", "可张可收"},
    {"chambered", "腔室式肌肉尾段", "浑厚"}, {"resonated", "双谐振钛合金尾段", "清脆"}, {"megaphone", "扩音锥赛用尾段", "最响亮"},
};

ChoiceGrid& AddGrid(Element& card, const Text& label, std::span<const Choice> choices, const Text& note) {
    Ui::Text(label, "field-label", card);
    ChoiceGrid& grid = card.Make<ChoiceGrid>("choice-grid--four");
    for (const Choice& choice : choices) grid.Add(choice.Id, choice.Label, choice.Detail);
    Ui::Text(note, "caption card__note", card);
    return grid;
}

void Select(ChoiceGrid& grid, const JsonValue& layout) { grid.SetValue(Physics::Js::Str(layout["id"]).value_or("stock")); }

}  // namespace

ExhaustCard::ExhaustCard(TuneSession& session) : Element("card exhaust-card"), _session(session) {
    Ui::CardHead("排气改装", *this);
    _header = &AddGrid(*this, "排气头段", Headers, "头段长度改变各缸排气脉冲的到达时间（进入物理计算）和声音。");
    _header->Changed.Add([this](const Text& id) { _session.SetHeader(id); });
    _tail = &AddGrid(*this, "排气尾段", Tails, "尾段主要改变排气声音与放炮力度；运行中切换立即生效。");
    _tail->Changed.Add([this](const Text& id) { _session.SetExhaust(id); });
}

void ExhaustCard::Refresh() {
    Select(*_header, _session.Model().CurrentHeaderLayout());
    Select(*_tail, _session.Model().CurrentExhaustLayout());
}

}  // namespace Torvane::UI
