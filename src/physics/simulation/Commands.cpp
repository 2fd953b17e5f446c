#include <stdexcept>
#include <unordered_map>

#include "physics/simulation/Members.h"
#include "physics/simulation/Simulation.h"

namespace Torvane::Physics {

using namespace JsMath;

namespace {

std::optional<double> JsonNumber(const JsonValue& value) {
    return value.IsNumber() ? std::optional(value.Number()) : std::nullopt;
}

}  // namespace

void Simulation::Command(const JsonValue& message) {
    using Run = void (*)(Simulation&, const JsonValue&);
    static const std::unordered_map<std::string_view, Run> Commands = {
        {"start", [](Simulation& s, const JsonValue& m) { s.start(JsonNumber(m["session"])); }},
        {"stop", [](Simulation& s, const JsonValue& m) { s.stop(JsonNumber(m["session"])); }},
        {"abort-start", [](Simulation& s, const JsonValue&) { s.abortStart(); }},
        {"release-start", [](Simulation& s, const JsonValue&) { s.releaseStart(); }},
        {"close-complete",
         [](Simulation& s, const JsonValue& m) {
             if (JsonNumber(m["session"]) == s._engineSession && s._engineState == "stopping") s.closeEngine();
         }},
        {"shift",
         [](Simulation& s, const JsonValue& m) {
             if (Js::NumberIsFinite(m["delta"])) s.shift(Trunc(m["delta"].Number()));
         }},
        {"set-gear", [](Simulation& s, const JsonValue& m) { s.setGear(m["gear"].ToNumber()); }},
        {"launch-toggle", [](Simulation& s, const JsonValue&) { s.launchToggle(); }},
        {"drag-start", [](Simulation& s, const JsonValue& m) { s.startDrag(m["aiTime"]); }},
        {"drag-cancel", [](Simulation& s, const JsonValue&) { s.cancelDrag(); }},
        {"reset-challenge",
         [](Simulation& s, const JsonValue& m) {
             const JsonValue mode = m["mode"];
             s.resetChallenge(mode.IsMissing() ? std::nullopt : std::optional(Js::Str(mode).value_or(Text())));
         }},
        {"afterfire",
         [](Simulation& s, const JsonValue& m) {
             s.requestAfterfire(m["kind"].Truthy() ? J::S(m, "kind") : Text("manual"), J::NOpt(m, "strength").value_or(1.08));
         }},
        {"reset-afterfire", [](Simulation& s, const JsonValue& m) { s.resetAfterfireState(m["cold"].Truthy()); }},
        {"reset-throttle", [](Simulation& s, const JsonValue&) { s.resetThrottleModel(); }},
        {"reset-drivetrain", [](Simulation& s, const JsonValue& m) { s.resetDrivetrain(J::NOpt(m, "speedKph").value_or(0)); }},
        {"reset-cylinder", [](Simulation& s, const JsonValue&) { s.resetCylinderPhysics(); }},
        {"reset-damage",
         [](Simulation& s, const JsonValue&) {
             s._damageByEngine.Clear();
             s._transmissionDamageByEngine.Clear();
             s.linkDamage();
             s.resetCylinderPhysics();
         }},
        {"restore-damage", [](Simulation& s, const JsonValue& m) { s.restoreDamage(m); }},
        {"repair-engine", [](Simulation& s, const JsonValue&) { s.repairEngine(); }},
        {"rebuild-components", [](Simulation& s, const JsonValue&) { s.rebuildComponents(); }},
        {"repair-transmission", [](Simulation& s, const JsonValue&) { s.repairTransmission(); }},
        {"set-invincible",
         [](Simulation& s, const JsonValue& m) {
             const JsonValue repair = m["repair"];
             s.setInvincible(m["enabled"].Truthy(), !repair.IsBool() || repair.Bool());
         }},
        {"service-systems",
         [](Simulation& s, const JsonValue& m) {
             s.serviceSystems(Js::IsNullish(m["service"]) ? Text("all") : J::S(m, "service").value_or(Text()));
         }},
        {"app-track-enter", [](Simulation& s, const JsonValue& m) { s.appTrackEnter(m); }},
        {"app-track-leave", [](Simulation& s, const JsonValue&) { s.appTrackLeave(); }},
        {"app-track-restart", [](Simulation& s, const JsonValue& m) { s.appTrackRestart(m["clearBest"].Truthy()); }},
        {"app-track-rescue", [](Simulation& s, const JsonValue&) { s.appTrackRescue(); }},
        {"app-track-steer", [](Simulation& s, const JsonValue& m) { s.appTrackSteer(J::N(m, "value")); }},
        {"app-track-reverse", [](Simulation& s, const JsonValue& m) { s.appTrackSetReverse(m["on"].Truthy()); }},
        {"app-track-handbrake", [](Simulation& s, const JsonValue& m) { s.appTrackSetHandbrake(m["on"].Truthy()); }},
        {"app-track-drift", [](Simulation& s, const JsonValue& m) { s.appTrackSetDrift(m["on"].Truthy()); }},
        {"app-level-ground", [](Simulation& s, const JsonValue& m) { s._appLevelGround = m["on"].Truthy(); }},
    };

    const std::optional<Text> type = message.IsString() ? message.String() : J::S(message, "type");
    const auto command = Commands.find(type ? type->View() : std::string_view());
    const MutationScope scope = beginMutation();
    if (!type || command == Commands.end())
        throw std::invalid_argument("Unknown simulation command: " + (type ? type->Str() : "undefined"));
    command->second(*this, message);
    endMutation(scope);
    synchronizeLimiterCylinders();
    refreshSystems(0);
}

void Simulation::releaseStart() {
    if (!_startHoldActive) return;
    _startHoldActive = false;
    if (_engineState == "cranking") abortStart();
}

void Simulation::setGear(double gear) {
    gear = Clamp(Trunc(Or(gear, 0)), 0, _config.Transmission.TopGear());
    if (_engineState == "on") shift(gear - _controls.Gear);
    if (_engineState == "off") _controls.Gear = _lastSelectedGear = gear;
}

void Simulation::restoreDamage(const JsonValue& damage) {
    MemberReader read{damage};
    if (damage["damageByEngine"].Truthy()) read("damageByEngine", _damageByEngine);
    if (damage["transmissionDamageByEngine"].Truthy()) read("transmissionDamageByEngine", _transmissionDamageByEngine);
    linkDamage();
    resetCylinderPhysics();
}

/// Puts in parts that neither wear nor their past at the limiter has touched.
void Simulation::renewEngine() {
    *_damage = {};
    _appLimiterDuty = _appLimiterDutySlow = 0;
}

void Simulation::repairEngine() {
    if (_engineState != "off") return setPresetStatus("请先让发动机完全熄火，再进行检修 / 重建");
    renewEngine();
    _config.DynoCurve.reset();
    _engineTemperatureC = 28;
    _combustionHeat = 0;
    _config.RiskOverrideActive = false;
    _config.RiskLevel = "normal";
    resetCylinderPhysics();
    resetAfterfireState(true);
    setPresetStatus(_config.Profile.Label.Str() + " 已完成虚拟检修 / 重建，调校参数保持不变");
}

void Simulation::rebuildComponents() {
    if (_engineState != "off") return setPresetStatus("请先让发动机完全熄火，再重置部件寿命");
    renewEngine();
    resetCylinderPhysics();
    setPresetStatus(_config.Profile.Label.Str() + " 的演示部件寿命已重置");
}

void Simulation::repairTransmission() {
    if (_engineState != "off") return setPresetStatus("请先让发动机完全熄火，再维修变速箱");
    *_transmissionDamage = {};
    _controls.Gear = _lastSelectedGear = 0;
    _shiftState.reset();
    resetDrivetrain(0);
    setPresetStatus(_config.Transmission.Label.Str() + " 已完成虚拟检修；齿轮与离合器寿命已恢复");
}

void Simulation::setInvincible(bool enabled, bool repair) {
    if (_engineState != "off") return setPresetStatus("请先熄火，再切换无敌强化");
    _config.Source["reinforcement"].Set("invinciblePackage", enabled);
    _config.Reinforcement.InvinciblePackage = enabled;
    if (enabled && repair) {
        renewEngine();
        *_transmissionDamage = {};
        _engineTemperatureC = Min(_engineTemperatureC, 92);
        _combustionHeat = 0;
        resetCylinderPhysics();
    }
    _config.Source.Set("riskOverrideActive", false);
    _config.RiskOverrideActive = false;
    _config.RiskLevel = "normal";
    setPresetStatus(enabled ? Text("无敌强化已开启：发动机与变速箱已修复并获得永久保护")
                            : Text("无敌强化已关闭：从完整健康状态恢复正常损坏模拟"));
}

void Simulation::serviceSystems(const Text& service) {
    if (!VehicleSystems::Service(_systems, service, _engineState))
        return setPresetStatus(_engineState != "off" ? Text("请先让发动机完全熄火，再补给或维护") : Text("未知的系统维护项目"));
    setPresetStatus(service == "fuel"      ? Text("模拟油箱已补满；累计耗油和行程保持不变")
                    : service == "oil"     ? Text("机油已补满；温度和机械磨损保持不变")
                    : service == "battery" ? Text("电池维护完成，电量已补满")
                                           : Text("燃油、机油和电池维护完成；温度、机械磨损和行程保持不变"));
}

}  // namespace Torvane::Physics
