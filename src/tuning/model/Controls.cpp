#include <stdexcept>

#include "physics/values/Js.h"
#include "physics/values/JsMath.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "tuning/model/TuningModel.h"

// The bounded controls. Four of them (idle speed, redline, bore, stroke) follow the current engine and change its build.
namespace Torvane::Tuning {

using namespace Physics;
using JsMath::Clamp;

namespace {

NumberRange RangeOf(const JsonValue& record, const char* min, const char* max) {
    return {Js::Num(record, min), Js::Num(record, max)};
}

}  // namespace

double TuningModel::DomNumber(std::string_view id) const { return State.Ranges.At(id).Number(); }

double TuningModel::SelectedNumber(std::string_view id, double fallback) const {
    const RangeControl* control = Range(id);
    return control && !control->Value().Empty() ? control->Number() : fallback;
}

double TuningModel::ControlFraction(std::string_view id, double fallback) const {
    return Clamp(JsMath::Or(SelectedNumber(id, fallback), 0) / 100, 0, 1);
}

void TuningModel::SetControl(std::string_view id, NumberRange range, double value) {
    RangeControl& control = State.Ranges.At(id);
    control.SetMin(range.Min);
    control.SetMax(range.Max);
    control.SetValue(value);
}

void TuningModel::UpdateEngineProfileUi() {
    const JsonValue profile = CurrentProfile();
    const EngineTune tune = State.EngineTuning.At(Js::ToStr(profile["id"]));
    const NumberRange idle = RangeOf(profile, "idleMin", "idleMax"), redline = RangeOf(profile, "redlineMin", "redlineMax");
    SetControl("idleRpm", idle, Clamp(tune.Idle, idle.Min, idle.Max));
    SetControl("redline", redline, Clamp(tune.Redline, redline.Min, redline.Max));
    SyncGeometryUi();
    CurrentComponentMaterials(profile);
    CurrentDamage();
}

void TuningModel::SyncGeometryUi() {
    const JsonValue profile = CurrentProfile(), stock = profile["stockGeometry"];
    const Text id = Js::ToStr(profile["id"]);
    const GeometrySetting factory = {Js::Num(stock, "boreMm"), Js::Num(stock, "strokeMm")};
    GeometrySetting* known = State.EngineGeometry.Find(id);
    GeometrySetting& size = known ? *known : State.EngineGeometry.Set(id, factory);
    const NumberRange bore = RangeOf(stock, "boreMin", "boreMax"), stroke = RangeOf(stock, "strokeMin", "strokeMax");
    size.Bore = Clamp(JsMath::IsFinite(size.Bore) ? size.Bore : factory.Bore, bore.Min, bore.Max);
    size.Stroke = Clamp(JsMath::IsFinite(size.Stroke) ? size.Stroke : factory.Stroke, stroke.Min, stroke.Max);
    for (const char* control : {"bore", "stroke"}) State.Ranges.At(control).SetStep(".5");
    SetControl("bore", bore, size.Bore);
    SetControl("stroke", stroke, size.Stroke);
}

void TuningModel::SetControlValue(std::string_view id, std::string_view text) {
    RangeControl* control = State.Ranges.Find(id);
    if (!control) throw std::invalid_argument("unknown control " + std::string(id));
    control->SetValue(text);
    SyncControlUi(id);
}

void TuningModel::SyncControlUi(std::string_view id) {
    const Text engine = State.EngineType;
    const bool bore = id == "bore", stroke = id == "stroke", redline = id == "redline";
    if (bore || stroke || redline || id == "idleRpm") {
        double value = DomNumber(id);
        EngineBuild& build = CurrentEngineBuild();
        build = BuildInEffect();
        if (bore || stroke) {
            const JsonValue stock = CurrentProfile()["stockGeometry"];
            value = Clamp(value, Js::Num(stock, bore ? "boreMin" : "strokeMin"), Js::Num(stock, bore ? "boreMax" : "strokeMax"));
            State.Ranges.At(id).SetValue(value);
            GeometrySetting& size = State.EngineGeometry.At(engine);
            (bore ? size.Bore : size.Stroke) = value;
            (bore ? build.BoreMm : build.StrokeMm) = value;
        } else {
            EngineTune& tune = State.EngineTuning.At(engine);
            (redline ? tune.Redline : tune.Idle) = value;
            (redline ? build.RedlineRpm : build.IdleRpm) = value;
        }
        State.EngineBuildDirtyByEngine.Set(engine, true);
        State.EngineProfiles.Set(engine, ComposeEngineProfile(engine));
        State.DynoCurve.reset();
    }
    if (bore || stroke || redline || id == "cooling" || id == "fuelQuality") InvalidateRiskAcknowledgement();
}

}  // namespace Torvane::Tuning
