#include "physics/simulation/Members.h"
#include "physics/simulation/Simulation.h"

namespace Torvane::Physics {

namespace {

/// Reads only what a stored state has.
struct MemberRestorer {
    const JsonValue& State;

    template <class T>
    void operator()(std::string_view key, T& value) {
        if (State.Has(key)) MemberReader{State}(key, value);
    }
};

}  // namespace

template <class Self, class Visitor>
void Simulation::Members(Self& self, Visitor& member) {
    member("engineState", self._engineState);
    member("pressed", self._pressed);
    member("brakeHeld", self._brakeHeld);
    member("rpm", self._rpm);
    member("targetRpm", self._targetRpm);
    member("lastThrottle", self._lastThrottle);
    member("liftDrop", self._liftDrop);
    member("idleNoiseSeed", self._idleNoiseSeed);
    member("revLimiter", self._revLimiter);
    member("revMatchBlip", self._revMatchBlip);
    member("shiftTorqueCut", self._shiftTorqueCut);
    member("shiftJolt", self._shiftJolt);
    member("shiftState", self._shiftState);
    member("stopCoast", self._stopCoast);
    member("lastSelectedGear", self._lastSelectedGear);
    member("crankDegrees", self._crankDegrees);
    member("displayCrankDegrees", self._displayCrankDegrees);
    member("rotaryVisualDegrees", self._rotaryVisualDegrees);
    member("lastFiringIndex", self._lastFiringIndex);
    member("firingFlash", self._firingFlash);
    member("startHoldActive", self._startHoldActive);
    member("crankStartedAt", self._crankStartedAt);
    member("catchStartedAt", self._catchStartedAt);
    member("engineSession", self._engineSession);
    member("slowMotion", self._slowMotion);
    member("visualTime", self._visualTime);
    member("throttleState", self._throttleState);
    member("engineFlow", self._engineFlow);
    member("physicsState", self._physicsState);
    member("drivetrain", self._drivetrain);
    member("afterfireState", self._afterfireState);
    member("startupAfterfire", self._startupAfterfire);
    member("engineTemperatureC", self._engineTemperatureC);
    member("combustionHeat", self._combustionHeat);
    member("cylinderStates", self._cylinderStates);
    member("combustionTorqueDrive", self._combustionTorqueDrive);
    member("combustionTorqueMean", self._combustionTorqueMean);
    member("damageByEngine", self._damageByEngine);
    member("transmissionDamageByEngine", self._transmissionDamageByEngine);
    member("fixedPhysics", self._fixedPhysics);
    member("challengeState", self._challengeState);
    member("launchControl", self._launchControl);
    member("dragRace", self._dragRace);
}

JsonValue Simulation::Snapshot() const {
    MemberWriter member;
    member("engineType", _config.Profile.Id);
    Members(*this, member);
    // These come back through the configuration and the controls.
    member("automaticTransmission", _automaticTransmission);
    member("faultChallenge", _faultChallenge.DeepClone());
    member("controls", _controls);
    member("systems", _systems);
    return member.Object;
}

void Simulation::restore(const JsonValue& state) {
    MemberRestorer restorer{state};
    Members(*this, restorer);
}

JsonValue Simulation::LayerState() const {
    MemberWriter member;
    member("appAfterfireShiftStart", _appAfterfireShiftStart);
    member("appBrakeTempC", _appBrakeTempC);
    member("appBrakeHot", _appBrakeHot);
    member("appBrakeNow", _appBrakeNow);
    member("appLimiterDuty", _appLimiterDuty);
    member("appLimiterDutySlow", _appLimiterDutySlow);
    member("appDieselEgtC", _appDieselEgtC);
    member("appDieselFreshAirKgS", _appDieselFreshAirKgS);
    member("appDieselMapKpa", _appDieselMapKpa);
    member("appShiftPedal", _appShiftPedal);
    member("appShiftPedalAt", _appShiftPedalAt);
    member("appKnockDeg", _appKnockDeg);
    member("appNominalBoostKpa", _appNominalBoostKpa);
    member("appNominalMapKpa", _appNominalMapKpa);
    member("appFaultAirRatio", _appFaultAirRatio);
    member("appFaultMixtureRatio", _appFaultMixtureRatio);
    member("appFaultEgtRiseC", _appFaultEgtRiseC);
    member("appClutchSlipRpm", _appClutchSlipRpm);
    member("appTrack", _appTrack);
    member("appLevelGround", _appLevelGround);
    return member.Object;
}

}  // namespace Torvane::Physics
