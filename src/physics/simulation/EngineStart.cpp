#include "physics/simulation/Simulation.h"

namespace Torvane::Physics {

namespace {

/// Every engine idles with a rhythm of its own, the same after each start.
double IdleNoiseSeed(std::string_view character) {
    if (character == "v12") return 135404830;
    if (character == "v10") return 1446064181;
    if (character == "w16") return 1110521428;
    if (character == "rotary") return 1378956098;
    if (character == "inline6") return 1398290486;
    if (character == "vr38") return 1196708406;
    if (character == "hellcat") return 1212501068;
    if (character == "boxer4") return 1112693300;
    return 1511519005;
}

}  // namespace

void Simulation::setEngineState(Text state, Text reason) {
    if (state != "on") clearRevLimiter();
    _engineState = std::move(state);
    emit({.Type = SimEventType::EngineState, .State = SimEvent::ParseEngineState(_engineState), .Reason = std::move(reason)});
}

double Simulation::nextSession(std::optional<double> requested) {
    if (requested && JsMath::IsInteger(*requested) && *requested > _engineSession)
        _engineSession = *requested;
    else
        _engineSession += 1;
    return _engineSession;
}

void Simulation::resetManifold() {
    _physicsState = {.MapKpa = 101.3,
                     .Ve = _config.Profile.BaseVe,
                     .BoostKpa = 0,
                     .EngineBrakeLoad = std::nullopt,
                     .DrivelineMechanicalLoad = std::nullopt};
}

void Simulation::resetSession() {
    clearRevLimiter();
    _lastThrottle = _liftDrop = 0;
    _shiftState.reset();
    _revLimiter = _revMatchBlip = _shiftTorqueCut = _shiftJolt = 0;
    _stopCoast.reset();
    _targetRpm = 0;
    _combustionTorqueDrive = _combustionTorqueMean = 1;
    _lastLimiterEvent = _lastBovEvent = -JsMath::Infinity;
    _idleNoiseSeed = IdleNoiseSeed(_config.Profile.Character);
    resetAfterfireState(false);
    resetStartupAfterfire(_engineSession);
    resetCylinderPhysics();
    _drivetrain.MechanicalLoad = _drivetrain.ReactionTorqueNm = _drivetrain.RpmKick = 0;
    _drivetrain.ForceScale = 1;
    _drivetrain.TorsionAngle = _drivetrain.TorsionVelocity = _drivetrain.TorsionRpm = 0;
    _drivetrain.LashAngle = _drivetrain.LashVelocity = _drivetrain.LashEnergy = _drivetrain.LashDirection = 0;
    _drivetrain.ClutchLoad = 0;
}

bool Simulation::start(std::optional<double> session) {
    if (_engineState != "off") return false;
    const bool fuelOut = _systems.FuelLiters <= 0;
    if (fuelOut || _systems.BatterySoc < MinBatterySoc) {
        nextSession(session);
        _startHoldActive = false;
        _rpm = _targetRpm = 0;
        setEngineState("stopping", "abort");
        setPresetStatus(fuelOut ? Text("燃油耗尽，请先补充燃油") : Text("电池电量不足，请先维护电池"));
        emitCloseEngine(0, "supply");
        return false;
    }
    if (_damage->Failed) {
        setPresetStatus("该虚拟发动机已严重损坏；请先点击“维修 / 重建引擎”");
        return false;
    }
    nextSession(session);
    _startHoldActive = true;
    _crankDegrees = cycleAngle();
    _lastFiringIndex = firingIndexAt(_displayCrankDegrees);
    _firingFlash = 0;
    resetSession();
    resetManifold();
    resetThrottleModel();
    resetDrivetrain(0);
    _crankStartedAt = _fixedPhysics.SimTime;
    _rpm = 70;
    setEngineState("cranking", "");
    return true;
}

void Simulation::beginCatching(double time) {
    if (_engineState != "cranking" || !_startHoldActive) return;
    _catchStartedAt = time;
    setEngineState("catching", "");
}

void Simulation::abortStart() {
    if (_engineState != "cranking" && _engineState != "catching") return;
    nextSession(std::nullopt);
    resetStartupAfterfire(_engineSession);
    _startHoldActive = false;
    zeroThrottle();
    _shiftState.reset();
    _revMatchBlip = 0;
    _stopCoast.reset();
    setEngineState("stopping", "abort");
    emitCloseEngine(110, "abort");
}

void Simulation::stop(std::optional<double> session) {
    abortStart();
    if (_engineState != "on") return;
    zeroThrottle();
    nextSession(session);
    resetStartupAfterfire(_engineSession);
    runDown(std::nullopt);
    setEngineState("stopping", "stop");
}

void Simulation::runDown(std::optional<bool> failure) {
    _stopCoast = StopCoastState{.Session = _engineSession,
                                .StartedAt = _fixedPhysics.SimTime,
                                .StartRpm = JsMath::Max(240, _rpm),
                                .Closing = false,
                                .Failure = failure};
    _shiftState.reset();
    _revLimiter = _revMatchBlip = 0;
}

void Simulation::closeEngine() {
    _engineState = "off";
    _stopCoast.reset();
    _rpm = _targetRpm = 0;
    _startHoldActive = false;
    resetSession();
    resetThrottleModel();
    setEngineState("off", "");
}

}  // namespace Torvane::Physics
