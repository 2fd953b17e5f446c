#include "tuning/catalogue/TuningAppEngines.h"

#include <charconv>
#include <unordered_map>
#include <unordered_set>

#include "base/Rounding.h"
#include "physics/values/Js.h"

namespace Torvane::Tuning::TuningAppEngines {

namespace {

JsonValue Known(double value) { return value > 0 ? JsonValue(value) : JsonValue::Null; }

JsonValue TorqueSpeed(const Engine& e) {
    return e.NmRpm > 0 && e.NmRpm < e.NmRpmTo ? Js::NumArray({e.NmRpm, e.NmRpmTo}) : Known(e.NmRpm);
}

}  // namespace

const Engine* ById(std::string_view id) {
    static const auto byId = [] {
        std::unordered_map<std::string_view, const Engine*> map;
        for (const Engine& engine : Engines()) map.emplace(engine.Id, &engine);
        return map;
    }();
    const auto found = byId.find(id);
    return found == byId.end() ? nullptr : found->second;
}

void AddTo(const JsonValue& library) {
    const JsonValue records = library["records"];
    if (!records.IsArray()) return;
    std::unordered_set<Text> ids;
    for (const JsonValue& record : records.Items()) ids.insert(Js::ToStr(record["id"]));
    for (const Engine& engine : Engines())
        if (ids.insert(engine.Id).second) records.Add(Record(engine));
}

JsonValue Record(const Engine& e) {
    const std::string_view layout = e.Layout;
    const bool rotary = layout.starts_with('R');
    int rotors = 0;
    if (rotary) std::from_chars(layout.data() + 1, layout.data() + layout.size(), rotors);

    const JsonValue power = Js::Obj();
    power.Set("value", e.Power)
        .Set("unit", e.PowerUnit)
        .Set("rpm", Known(e.PowerRpm))
        .Set("qualifier", "=")
        .Set("basis", "internal_combustion_engine");
    const JsonValue torque = Js::Obj();
    torque.Set("nm", e.Nm).Set("rpm", TorqueSpeed(e)).Set("qualifier", "=");

    const JsonValue record = Js::Obj();
    record.Set("id", e.Id)
        .Set("brand", e.Brand)
        .Set("engine_code", e.Code)
        .Set("vehicle", e.Vehicle)
        .Set("model_year", Known(e.Year))
        .Set("market", e.Market)
        .Set("displacement_cc", e.Cc)
        .Set("layout", e.Layout)
        .Set("cylinders", rotary ? JsonValue::Null : JsonValue(e.Cylinders))
        .Set("rotors", rotary ? JsonValue(rotors) : JsonValue::Null)
        .Set("aspiration", e.Aspiration)
        .Set("power", power)
        .Set("torque", torque)
        .Set("redline_rpm", Known(e.Redline))
        .Set("maximum_reported_engine_speed", JsonValue::Null)
        .Set("fuel", e.Fuel)
        .Set("sources", Js::Arr())
        .Set("vehicle_class", e.Class)
        .Set("verification_status", "app_published_figures")
        .Set("ready_for_simulator_import", false)
        .Set("notes", Js::Arr())
        .Set("core_spec_fields_complete", true)
        .Set("app_added", true);
    // Diesels turn little faster than at their power peak, much less than the estimate for petrol engines assumes.
    if (e.Fuel == "diesel" && !(e.Redline > 0) && e.PowerRpm > 0)
        record.Set("app_rev_limit_rpm", RoundHalfEven(e.PowerRpm * 1.15 / 100) * 100);
    return record;
}

bool IsAdded(const JsonValue& record) { return Js::Truthy(record, "app_added"); }

std::optional<TuningAppData::Car> CarOf(std::string_view recordId) {
    const Engine* e = ById(recordId);
    if (!e) return {};
    return TuningAppData::Car{.Bore = e->Bore,
                              .Stroke = e->Stroke,
                              .Mass = e->Mass,
                              .Final = e->Final,
                              .Tyre = e->Tyre,
                              .Drag = e->Drag,
                              .Traction = e->Traction,
                              .Limiter = e->Limiter,
                              .TopSpeed = e->TopSpeed,
                              .Ratios = e->Ratios,
                              .Gearbox = e->Gearbox,
                              .Drive = e->Drive,
                              .FrontShare = e->FrontShare};
}

double CompressionOf(std::string_view recordId) {
    const Engine* e = ById(recordId);
    if (!e) return 0;
    return e->Compression > 0 ? e->Compression : e->Fuel == "diesel" ? DieselCompression : 0;
}

}  // namespace Torvane::Tuning::TuningAppEngines
