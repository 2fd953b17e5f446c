#include "ui/kit/TuningText.h"

#include <utility>

#include "physics/values/Js.h"
#include "tuning/catalogue/CatalogModelFactory.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "tuning/model/TuningModel.h"
#include "ui/kit/NeutralNames.h"
#include "ui/kit/ReplaceAll.h"

namespace Torvane::UI {

namespace Js = Physics::Js;
using Physics::JsonValue;
using Tuning::TuningModel;

namespace {

constexpr std::pair<std::string_view, std::string_view> Replacements[] = {
    {"超过 JavaScript 稳定计算范围", "超出模拟器能计算的范围"},
    {"超过稳定计算范围", "超出模拟器能计算的范围"},
    {"安全整数", "整数"},
    {"有限正数", "大于 0 的数字"},
    {"有限非负数", "不小于 0 的数字"},
    {"有限数", "有效数字"},
    {"派生", "推算出的"},
    {"结构 BMEP 过高", "平均有效压力（BMEP）过高"},
    {"结构功率", "发动机功率"},
    {"结构扭矩", "发动机扭矩"},
    {"传动效率超过能量守恒", "传动效率超过 100%（能量不守恒）"},
};

/// One of the built-in engines, or one whose library record says so.
bool Is(const TuningModel& model, std::string_view engineId, const NeutralNames::IdSet& builtins, std::string_view key,
        std::string_view value) {
    return builtins.contains(engineId) || Js::Is(TuningText::RecordOf(model, engineId), key, value);
}

}  // namespace

Text TuningText::Map(const Text& text) { return ReplaceAll(text, Replacements); }

JsonValue TuningText::ApplicableRisk(const JsonValue& risk, const TuningModel& model, std::string_view engineId) {
    const JsonValue issues = risk["issues"];
    if (!issues.IsArray() || issues.Count() == 0) return risk;
    const bool bike = IsMotorcycle(model, engineId);
    const bool diesel = Is(model, engineId, NeutralNames::DieselEngines, "fuel", "diesel");
    const JsonValue kept = Js::Arr();
    for (const JsonValue& issue : issues.Items())
        if (!(bike && Js::Is(issue, "code", "mass")) && !(diesel && Js::Is(issue, "code", "fuel-margin"))) kept.Add(issue);
    if (kept.Count() == issues.Count()) return risk;
    const JsonValue applicable = risk.DeepClone();
    applicable.Set("issues", kept);
    return applicable;
}

bool TuningText::IsMotorcycle(const TuningModel& model, std::string_view engineId) {
    return Is(model, engineId, NeutralNames::MotorcycleEngines, "vehicle_class", "motorcycle");
}

JsonValue TuningText::RecordOf(const TuningModel& model, std::string_view engineId) {
    if (!engineId.starts_with("catalog-")) return {};
    for (const std::string_view part : {"records", "candidates"}) {
        const JsonValue list = model.Catalog.Library[part];
        if (!list.IsArray()) continue;
        for (const JsonValue& record : list.Items())
            if (Tuning::CatalogModelFactory::CatalogModelId(record) == engineId) return record;
    }
    return {};
}

}  // namespace Torvane::UI
