#include "ui/session/pages/SoundCard.h"

#include <cmath>
#include <span>

#include "base/Rounding.h"
#include "tuning/model/TuningModel.h"
#include "ui/kit/PageText.h"

namespace Torvane::UI {

namespace {

struct Entry {
    Text Id, Label, Unit, Help;
};

struct Group {
    Text Title;
    std::span<const Entry> Entries;
};

constexpr Entry Response[] = {
    {"response", "节气门响应", "%", "节气门开合的快慢：越高越灵敏，越低越柔和。"},
    {"engineBrake", "发动机制动", "%", "收油时发动机拖拽车辆的力度；也影响“速度为什么上不去”里的滑行阻力。"},
};
constexpr Entry Acoustics[] = {
    {"intakeLength", "进气脉管长度", "%", "改变进气谐振频率：脉管越长频率越低，不影响动力（0–100 对应约 18–66 cm）。"},
    {"pipeLength", "排气管长度", "%", "影响排气压力波到达时间与回火位置。"},
    {"wavePropagation", "排气波传播 / 反射", "%", "排气脉冲在管内来回反射的强度。"},
    {"pressureCoupling", "缸压曲线耦合", "%", "缸压与排气脉冲之间的耦合程度。"},
};
constexpr Entry Afterfire[] = {
    {"afterfireFuel", "减速残余喷油", "%", "收油时留在排气里的未燃燃油：越多越容易放炮。"},
    {"afterfireAir", "排气氧气混入", "%", "排气中可助燃的氧气比例。"},
    {"afterfireRetard", "延迟点火 / 排温", "%", "点火推迟让排温升高，残油更容易在排气管里点着。"},
    {"pops", "回火强度", "%", "放炮的响亮程度和持续时间；0 表示不放炮。"},
    {"popsDensity", "回火连发密度", "%", "一次收油中放炮的连发程度。"},
};
constexpr Entry Endurance[] = {
    {"damageSensitivity", "耐久敏感度", "%", "寿命与损坏开启时，高负荷造成磨损的快慢。"},
    {"cooling", "冷却效率", "%", "未开放调校时用于温度与风险评估；开放调校后以“开放调校 › 冷却效率”为准。"},
    // An octane number
    {"fuelQuality", "燃油抗爆性", "",
     "原厂进气不受影响；改装增压后，抗爆性低会损失动力并引起爆震。开放调校后以“燃油抗爆值”为准。"},
};
constexpr Group Groups[] = {
    {"驾驶响应", Response},
    {"进排气与声学", Acoustics},
    {"回火（排气二次燃烧）", Afterfire},
    {"耐久与燃油", Endurance},
};

/// A control keeps its bounds as texts; a step may be "any".
double Bound(const std::optional<Text>& text, double fallback) {
    const double value = text ? Physics::JsMath::StringToNumber(*text) : fallback;
    return std::isfinite(value) ? value : fallback;
}

}  // namespace

SoundCard::SoundCard(TuneSession& session) : Collapsible({}, "声音与燃烧参数", false), _session(session) {
    AddClass("sound-card");
    Ui::Text("以下参数直接进入物理计算，运行中拖动立即生效。总音量、车内 / 车外和放炮音量在“设置 › 声音”。",
             "body-text body-text--muted", Content);
    for (const Group& group : Groups) {
        if (group.Entries.data() == Afterfire)
            _dieselNote = &Ui::Text("柴油机是压燃，排气里没有未燃汽油，不会回火放炮；这一组参数对它不起作用。",
                                    "caption card__note", Content);
        Element& box = Ui::Box("param-group", Content);
        if (group.Entries.data() == Afterfire) _afterfire = &box;
        Ui::Text(group.Title, "param-group__title", box);
        Element& grid = Ui::Box("param-grid", box);
        for (const Entry& entry : group.Entries) {
            const Tuning::RangeControl* range = _session.Model().Range(entry.Id);
            if (!range) continue;
            ParamRow& row = grid.Make<ParamRow>(entry.Label, entry.Unit, Bound(range->Min(), 0), Bound(range->Max(), 100),
                                                Bound(range->Step(), 1), entry.Help);
            const Control control{entry.Id, &row};
            row.Committed.Add([this, control](const Text& text) { Commit(control, text); });
            _controls.push_back(control);
        }
    }
    Ui::Show(*_dieselNote, false);
}

void SoundCard::Commit(const Control& control, const Text& text) {
    const double value = Physics::JsMath::StringToNumber(text);
    if (std::isfinite(value)) {
        control.Row->SetError({});
        _session.SetControl(control.Id, value);
    } else {
        control.Row->SetError("请输入有限数字");
    }
    // The row follows at once to what the model made of the value.
    Refresh();
}

void SoundCard::Refresh() {
    const bool diesel = _session.IsDiesel();
    Ui::Show(*_afterfire, !diesel);
    Ui::Show(*_dieselNote, diesel);
    const Tuning::TuningModel& model = _session.Model();
    for (const Control& control : _controls) {
        control.Row->SetValue(model.Range(control.Id)->Number());
        if (control.Id == "intakeLength") {
            const double centimetres = (model.ControlFraction("intakeLength", 50) * 0.48 + 0.18) * 100;
            control.Row->SetLabel("进气脉管长度 · " + PageText::Fixed(RoundHalfEven(centimetres), 0) + " cm");
        }
    }
}

}  // namespace Torvane::UI
