#include "physics/values/Js.h"
#include "physics/values/JsMath.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "tuning/model/OutputEstimate.h"
#include "tuning/model/TuningModel.h"

// The predicted full-throttle curve and the shift speeds that follow from it.
namespace Torvane::Tuning {

using namespace Physics;
using JsMath::Max, JsMath::Min;

namespace {

constexpr int Intervals = 42;

JsonValue PowerPoint(const EstimatedOutput& output) {
    return Js::Obj()
        .Set("rpm", output.Rpm)
        .Set("torque", output.TorqueNm)
        .Set("ps", output.PowerPs)
        .Set("wheelPs", output.WheelPs)
        .Set("efficiency", output.Efficiency);
}

}  // namespace

JsonValue TuningModel::BuildDynoCurve() const {
    const OutputEstimate estimate(*this);
    const double start = Max(1500, IdleSlider() + 150), redline = estimate.RedlineRpm();
    const JsonValue points = Js::Arr();
    EstimatedOutput mostPower, mostTorque;
    for (int i = 0; i <= Intervals; ++i) {
        const EstimatedOutput output = estimate.At(start + (redline - start) * i / Intervals, 1);
        points.Add(PowerPoint(output));
        if (i == 0 || output.PowerPs > mostPower.PowerPs) mostPower = output;
        if (i == 0 || output.TorqueNm > mostTorque.TorqueNm) mostTorque = output;
    }
    return Js::Obj()
        .Set("start", start)
        .Set("redline", redline)
        .Set("points", points)
        .Set("peakHp", PowerPoint(mostPower))
        .Set("peakTorque", PowerPoint(mostTorque));
}

std::optional<double> TuningModel::AppPeakPowerRpm() const {
    if (!Catalog.AppBehavior.ShiftSchedule) return {};
    const double rpm = Js::Num(BuildDynoCurve()["peakHp"], "rpm");
    return rpm > 0 ? std::optional(rpm) : std::nullopt;
}

TuningModel::ShiftPoints TuningModel::RecommendedAutoShiftPoints() const {
    const JsonValue profile = CurrentProfile();
    const double idle = profile["openTuned"].Truthy() ? CurrentEngineBuild().IdleRpm : IdleSlider();
    const double redline = OperatingRedline();
    // A stored curve counts as long as it was made for this redline.
    const JsonValue madeFor = State.DynoCurve["redline"], stored = State.DynoCurve["peakHp"]["rpm"];
    const bool current = madeFor.IsNumber() && madeFor.Number() == redline && stored.Truthy();
    const double peak = current ? stored.ToNumber() : AppPeakPowerRpm().value_or(0.88 * redline);
    return {Min(0.97 * redline, Max(peak, 0.82 * redline)), Max(idle + 450, Min(0.55 * redline, 0.58 * peak))};
}

}  // namespace Torvane::Tuning
