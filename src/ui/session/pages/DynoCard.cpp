#include "ui/session/pages/DynoCard.h"

#include <algorithm>
#include <cmath>
#include <exception>
#include <limits>

#include "platform/system/Log.h"
#include "platform/ui/Painter.h"
#include "tuning/catalogue/TuningCatalog.h"
#include "tuning/model/TuningModel.h"
#include "ui/kit/UiColors.h"
#include "ui/session/pages/PageText.h"

namespace Torvane::UI {

using PageText::Fixed;
using PageText::Rpm;
using Physics::Js::Num;

namespace {

/// Of the draft's prediction while edits go on.
constexpr float MinInterval = 0.25f;

Label& AddTile(Element& grid, const Text& label) {
    Element& tile = Ui::Box("stat", grid);
    Ui::Text(label, "stat__label", tile);
    return Ui::Text("—", "stat__text", tile);
}

std::string GainText(const JsonValue& live, const JsonValue& draft) {
    const double gain = Num(draft["peakHp"], "ps") - Num(live["peakHp"], "ps");
    return std::string("峰值功率 ") + (gain >= 0 ? "+" : "") + Fixed(gain, 0) + " PS";
}

void Stroke(Platform::Painter& painter, const std::vector<double>& xs, const std::vector<double>& ys, double minX, double maxX,
            double maxY, const Color& color, float width) {
    if (xs.size() < 2) return;
    const Rect box = painter.Content();
    painter.BeginPath();
    bool begun = false;
    for (std::size_t i = 0; i < xs.size(); ++i) {
        if (!std::isfinite(xs[i]) || !std::isfinite(ys[i])) continue;
        const Point point{box.X + box.Width * static_cast<float>((xs[i] - minX) / (maxX - minX)),
                          box.Bottom() - box.Height * static_cast<float>(std::max(0.0, ys[i]) / maxY)};
        if (begun)
            painter.LineTo(point);
        else
            painter.MoveTo(point);
        begun = true;
    }
    if (begun) painter.Stroke(color, width, Platform::LineCap::Round, Platform::LineJoin::Round);
}

}  // namespace

DynoCard::DynoCard(TuneSession& session) : Element("card dyno-card"), _session(session) {
    Element& legend = Ui::CardHead("预测测功", *this);
    legend.AddClass("dyno-legend");
    Ui::Box("legend-swatch legend-swatch--power", legend);
    Ui::Text("功率", "caption", legend);
    Ui::Box("legend-swatch legend-swatch--torque", legend);
    Ui::Text("扭矩", "caption", legend);
    _draftSwatch = &Ui::Box("legend-swatch legend-swatch--draft", legend);
    _draftLegend = &Ui::Text("草稿", "caption", legend);

    _chart = &Ui::Box("dyno-chart", *this);
    _chart->SetPainter([this](Platform::Painter& painter) { Draw(painter); });
    Element& axis = Ui::Box("dyno-axis", *this);
    _axisStart = &Ui::Text("", "caption", axis);
    _axisEnd = &Ui::Text("", "caption", axis);
    Element& stats = Ui::Box("stat-grid stat-grid--three dyno-stats", *this);
    _peakPower = &AddTile(stats, "峰值功率");
    _peakTorque = &AddTile(stats, "峰值扭矩");
    _peakWheel = &AddTile(stats, "轮上峰值");
    _caption = &Ui::Text("", "caption dyno-caption", *this);
}

void DynoCard::Tick(float seconds) {
    _session.Dyno.Update(seconds);
    _sinceRecompute += seconds;
    const bool edited = _session.Version() != _edits || _session.Controller.TuningVersion != _tuning;
    if (_session.Dyno.Version == _dyno && !(edited && _sinceRecompute > MinInterval)) return;
    _sinceRecompute = 0;
    _edits = _session.Version();
    _tuning = _session.Controller.TuningVersion;
    _dyno = _session.Dyno.Version;
    Recompute();
}

void DynoCard::Recompute() {
    const JsonValue& live = _session.Dyno.Curve;
    const JsonValue draft = _session.HasDraft() ? PredictDraft() : JsonValue();
    _live.Read(live);
    _draft.Read(draft);
    if (draft || live) ShowFigures(draft ? draft : live);

    Ui::Show(*_draftLegend, bool(draft));
    Ui::Show(*_draftSwatch, bool(draft));
    if (draft)
        Ui::Set(*_caption,
                "亮线是草稿（" + (live ? GainText(live, draft) : "") + "），暗线是当前生效的配置；点“应用并重新载入”后生效。");
    else
        Ui::Set(*_caption, "按当前调校、温度与损坏状态预测的全油门曲线；改参数后自动更新。");
    _chart->MarkDirty();
}

JsonValue DynoCard::PredictDraft() const {
    const TuneSession::StructuralDraft& draft = *_session.Draft();
    const Text& id = draft.EngineId;
    try {
        // A tune of its own: the live one must not notice.
        Tuning::TuneState state = _session.Model().State.Clone();
        state.EngineState = "off";
        Tuning::TuningModel model(_session.Model().Catalog, std::move(state));
        if (id != model.State.EngineType) model.SelectEngine(id);
        model.State.EngineBuildByEngine.Set(id, draft.Build);
        model.State.EngineBuildDirtyByEngine.Set(id, draft.BuildDirty);
        model.State.InductionModeByEngine.Set(id, draft.Induction);
        model.State.ComponentMaterialsByEngine.Set(id, draft.Materials);
        model.RefreshEngineBuild(id);
        return model.BuildDynoCurve();
    } catch (const std::exception& fault) {
        Platform::Log::Warning(std::string("DynoCard draft: ") + fault.what());
        return {};
    }
}

void DynoCard::Curve::Read(const JsonValue& curve) {
    const JsonValue points = curve["points"];
    const std::size_t count = points.IsArray() ? points.Count() : 0;
    Rpm.resize(count);
    Ps.resize(count);
    Torque.resize(count);
    for (std::size_t i = 0; i < count; ++i) {
        Rpm[i] = Num(points[i], "rpm");
        Ps[i] = Num(points[i], "ps");
        Torque[i] = Num(points[i], "torque");
    }
}

void DynoCard::ShowFigures(const JsonValue& curve) {
    const JsonValue power = curve["peakHp"], torque = curve["peakTorque"];
    Ui::Set(*_peakPower, Fixed(Num(power, "ps"), 0) + " PS @ " + Rpm(Num(power, "rpm")));
    Ui::Set(*_peakTorque, Fixed(Num(torque, "torque"), 0) + " N·m @ " + Rpm(Num(torque, "rpm")));
    Ui::Set(*_peakWheel, Fixed(Num(power, "wheelPs"), 0) + " PS");
    Ui::Set(*_axisStart, Rpm(Num(curve, "start")));
    Ui::Set(*_axisEnd, Rpm(Num(curve, "redline")) + " · 红线");
}

void DynoCard::Draw(Platform::Painter& painter) const {
    const Rect box = painter.Content();
    if (box.Width < 10 || box.Height < 10) return;
    for (int i = 0; i <= 4; ++i) {
        const float y = box.Y + box.Height * 0.25f * static_cast<float>(i);
        painter.BeginPath();
        painter.MoveTo({box.X, y});
        painter.LineTo({box.Right(), y});
        painter.Stroke(UiColors::StrokeSubtle, 1);
    }

    // Both pairs of curves share their scales.
    double minX = std::numeric_limits<double>::max(), maxX = -minX, maxPs = 1, maxTorque = 1;
    for (const Curve* curve : {&_live, &_draft}) {
        for (const double rpm : curve->Rpm) {
            if (!std::isfinite(rpm)) continue;
            minX = std::min(minX, rpm);
            maxX = std::max(maxX, rpm);
        }
        for (const double ps : curve->Ps)
            if (std::isfinite(ps)) maxPs = std::max(maxPs, ps);
        for (const double torque : curve->Torque)
            if (std::isfinite(torque)) maxTorque = std::max(maxTorque, torque);
    }
    if (!(maxX > minX)) return;
    constexpr double Headroom = 1.08;
    const auto draw = [&](const Curve& curve, float alpha) {
        Stroke(painter, curve.Rpm, curve.Torque, minX, maxX, maxTorque * Headroom, UiColors::Ok.WithAlpha(alpha), 2);
        Stroke(painter, curve.Rpm, curve.Ps, minX, maxX, maxPs * Headroom, UiColors::Accent.WithAlpha(alpha), 2.5f);
    };
    const bool hasDraft = _draft.Rpm.size() >= 2;
    draw(_live, hasDraft ? 0.35f : 1);
    if (hasDraft) draw(_draft, 1);
}

}  // namespace Torvane::UI
