#include "physics/simulation/EngineFlowState.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

template <class Self, class Visitor>
void EngineFlowState::Members(Self& self, Visitor& member) {
    member("throttle", self.Throttle);
    member("throttleArea", self.ThrottleArea);
    member("throttleCommand", self.ThrottleCommand);
    member("throttleAngleDeg", self.ThrottleAngleDeg);
    member("throttleClosingRate", self.ThrottleClosingRate);
    member("idleSetpoint", self.IdleSetpoint);
    member("rpmFraction", self.RpmFraction);
    member("turboSpool", self.TurboSpool);
    if (self.IsFull) {
        member("primaryTurboSpool", self.PrimaryTurboSpool);
        member("secondaryTurboSpool", self.SecondaryTurboSpool);
        member("activeTurbos", self.ActiveTurbos);
    }
    member("superchargerDrive", self.SuperchargerDrive);
    if (self.IsFull) {
        member.IfPresent("inductionMode", self.InductionMode);
        member.IfPresent("inductionLabel", self.InductionLabel);
        member.IfPresent("inductionType", self.InductionType);
        member("inductionTorqueFactor", self.InductionTorqueFactor);
        member("parasiticTorqueNm", self.ParasiticTorqueNm);
    }
    member("volumetricEfficiency", self.VolumetricEfficiency);
    member("mapKpa", self.MapKpa);
    if (self.IsFull) member("intakeTempK", self.IntakeTempK);
    member("intakeVolumeLpm", self.IntakeVolumeLpm);
    if (self.IsFull) {
        member("intakeResonanceHz", self.IntakeResonanceHz);
        member("intakePulseDrive", self.IntakePulseDrive);
    }
    member("airKgS", self.AirKgS);
    member("lambda", self.Lambda);
    member("fuelKgS", self.FuelKgS);
    member("exhaustKgS", self.ExhaustKgS);
    member("fuelCut", self.FuelCut);
    member("flowDrive", self.FlowDrive);
    member("pulseDrive", self.PulseDrive);
    member("bovEnergy", self.BovEnergy);
    if (self.IsFull) {
        member("roadNoise", self.RoadNoise);
        member("roadLoad", self.RoadLoad);
    }
    member("engineBrakeLoad", self.EngineBrakeLoad);
    member("drivelineMechanicalLoad", self.DrivelineMechanicalLoad);
    member("torsionRpm", self.TorsionRpm);
    member("lashEnergy", self.LashEnergy);
    member("damageFactor", self.DamageFactor);
    member("knock", self.Knock);
    member.IfPresent("geometry", self.Geometry);
    member.IfTrue("limiterFuelCut", self.LimiterFuelCut);
    member.IfPresent("estimatedEgt", self.EstimatedEgt);
    if (self.HasAfterfire) {
        member("afterfireFuelMgS", self.AfterfireFuelMgS);
        member("afterfireReadiness", self.AfterfireReadiness);
        member("exhaustO2", self.ExhaustO2);
        member("exhaustEgtC", self.ExhaustEgtC);
        member("afterfireEnergy", self.AfterfireEnergy);
        member("afterfireEvents", self.AfterfireEvents);
    }
}
JsonValue EngineFlowState::ToJson() const { return WriteMembers(*this); }
EngineFlowState EngineFlowState::FromJson(const JsonValue& v) {
    EngineFlowState flow;
    flow.IsFull = v.Has("inductionType") || v.Has("intakeTempK");
    flow.HasAfterfire = v.Has("afterfireFuelMgS");
    MemberReader reader{v};
    Members(flow, reader);
    return flow;
}

}  // namespace Torvane::Physics
