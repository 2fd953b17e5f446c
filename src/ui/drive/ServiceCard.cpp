#include "ui/drive/ServiceCard.h"

#include "runtime/SimFrame.h"
#include "tuning/model/TuningModel.h"
#include "ui/kit/StatBox.h"
#include "ui/session/TuneSession.h"

namespace Torvane::UI {

ServiceCard::ServiceCard(DriveController& controller, std::function<void(bool)> setLifetime, TuneSession* session)
    : Element("card service-card"), _controller(controller), _session(session) {
    Ui::CardHead("运行设置与维护", *this);
    _life = &Make<LifetimeRow>();
    _life->Changed().Add(std::move(setLifetime));
    if (session) BuildFuelSettings();
    BuildLevels();
    BuildButtons();
    Ui::Text("完全熄火后才能补给；温度、机械磨损和行程保持不变。油量耗尽会切断供油，电量过低无法起动。", "caption card__note",
             *this);
}

void ServiceCard::BuildFuelSettings() {
    _infiniteFuel = &Make<SwitchRow>("无限燃油");
    _infiniteFuel->Changed().Add([this](bool on) { _session->SetInfiniteFuel(on); });

    _tank =
        &Make<ParamRow>("油箱容量", "L", 10, 200, 1,
                        "默认 60 升；滑杆 10–200 升，输入框可填 1–2000 升。完全熄火时修改会顺便加满；运行中修改只改容量，改小时"
                        "多出的油会被去掉。");
    _tank->AddClass("service-card__tank");
    _tank->Committed.Add([this](const Text& text) { CommitTank(text); });
    _tank->SliderHeld.Add([this](bool held) {
        if (held || !_pendingTank) return;
        const Text text = *std::exchange(_pendingTank, std::nullopt);
        ApplyTank(text);
    });
}

void ServiceCard::BuildLevels() {
    Element& levels = Ui::Box("stat-grid service-card__levels", *this);
    StatBox& fuel = levels.Make<StatBox>("燃油");
    _fuelTitle = &fuel.Title;
    _fuel = &fuel.AddNumber(" L");
    _oil = &levels.Make<StatBox>("机油液位").AddNumber("%");
    _battery = &levels.Make<StatBox>("电池电量").AddNumber("%");
    _voltage = &levels.Make<StatBox>("电压").AddNumber(" V");
}

void ServiceCard::BuildButtons() {
    struct Service {
        Text Id, Caption;
        std::string_view Variant;
    };
    static const std::array<Service, 4> Services{{{"fuel", "补满燃油", "secondary"},
                                                  {"oil", "补充机油", "secondary"},
                                                  {"battery", "维护电池", "secondary"},
                                                  {"all", "全部补给", "primary"}}};
    Element& row = Ui::Box("btn-row btn-row--wrap", *this);
    for (std::size_t i = 0; i < Services.size(); ++i) {
        const Service& service = Services[i];
        _services[i] = &row.Make<PressButton>(service.Caption, service.Variant, "btn--small");
        _services[i]->Clicked.Add([this, &service] { _controller.ServiceSystems(service.Id); });
    }
}

/// A drag changes the tank once, when it ends.
void ServiceCard::CommitTank(const Text& text) {
    if (_tank->Slider.IsHeld())
        _pendingTank = text;
    else
        ApplyTank(text);
}

void ServiceCard::ApplyTank(const Text& text) {
    const std::optional<Text> refusal = _session->SetFuelCapacity(text);
    _tank->SetError(refusal);
    if (!refusal) return;
    // The next refresh brings the accepted value back.
    _shownTank.reset();
    _tank->Field.SetText({});
}

void ServiceCard::Refresh() {
    _life->Refresh(_controller.Model.State);
    if (_session) RefreshFuelSettings();
    for (PressButton* service : _services) service->SetInteractable(_controller.IsOff());

    const Runtime::SimFrame* frame = _controller.Frame();
    if (!frame || !frame->HasState) return;
    _fuel->SetValue(frame->Systems.FuelLiters, 1);
    _oil->SetValue(frame->Systems.OilLevel * 100);
    _battery->SetValue(frame->Systems.BatterySoc * 100);
    _voltage->SetValue(frame->Systems.Voltage, 1);
}

void ServiceCard::RefreshFuelSettings() {
    const bool infinite = _session->InfiniteFuel();
    _infiniteFuel->Show(infinite, infinite ? Text("油箱保持满格，怎么开都不会没油；油耗读数照常显示")
                                           : Text("关闭时按实际油耗消耗油箱里的燃油，耗尽会熄火"));
    _fuelTitle->SetText(infinite ? Text("燃油 · 无限") : Text("燃油"));
    const double capacity = _session->FuelCapacityLiters();
    if (_shownTank == capacity || _tank->Field.IsEditing()) return;
    _shownTank = capacity;
    _tank->SetValue(capacity);
}

}  // namespace Torvane::UI
