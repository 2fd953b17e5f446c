#include "physics/simulation/Drivetrain.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

template <class Self, class Visitor>
void DrivetrainState::Members(Self& self, Visitor& member) {
    member("speedKph", self.SpeedKph);
    member("wheelRpm", self.WheelRpm);
    member("inputRpm", self.InputRpm);
    member("outputRpm", self.OutputRpm);
    member("shaftRpm", self.ShaftRpm);
    member("clutch", self.Clutch);
    member("clutchTarget", self.ClutchTarget);
    member("slipRpm", self.SlipRpm);
    member("gearRatio", self.GearRatio);
    member("totalRatio", self.TotalRatio);
    member("accelMs2", self.AccelMs2);
    member("driveForce", self.DriveForce);
    member("engineBrakeForce", self.EngineBrakeForce);
    member("overrun", self.Overrun);
    member.IfPresent("roadLoad", self.RoadLoad);
    member.IfPresent("roadNoise", self.RoadNoise);
    member.IfPresent("roadGrade", self.RoadGrade);
    member.IfPresent("roadSurface", self.RoadSurface);
    member("inputAngle", self.InputAngle);
    member("outputAngle", self.OutputAngle);
    member("torsionAngle", self.TorsionAngle);
    member("torsionVelocity", self.TorsionVelocity);
    member("torsionRpm", self.TorsionRpm);
    member("lashAngle", self.LashAngle);
    member("lashVelocity", self.LashVelocity);
    member("lashEnergy", self.LashEnergy);
    member("lashDirection", self.LashDirection);
    member("clutchLoad", self.ClutchLoad);
    member("mechanicalLoad", self.MechanicalLoad);
    member.IfPresent("damageMechanicalLoad", self.DamageMechanicalLoad);
    member("rpmKick", self.RpmKick);
    member("forceScale", self.ForceScale);
    member("reactionTorqueNm", self.ReactionTorqueNm);
    member.IfPresent("structuralReactionTorqueNm", self.StructuralReactionTorqueNm);
    member.IfPresent("fuelEnergyMultiplier", self.FuelEnergyMultiplier);
    member("brakePedal", self.BrakePedal);
    member("wheelBrakeForce", self.WheelBrakeForce);
    member("rollingForce", self.RollingForce);
    member("aeroForce", self.AeroForce);
    member("gradeForce", self.GradeForce);
    member("gearSpeedLimit", self.GearSpeedLimit);
    member("electronicLimit", self.ElectronicLimit);
    member("speedLimit", self.SpeedLimit);
}
JsonValue DrivetrainState::ToJson() const { return WriteMembers(*this); }
DrivetrainState DrivetrainState::FromJson(const JsonValue& v) { return ReadMembers<DrivetrainState>(v); }

template <class Self, class Visitor>
void StopCoastState::Members(Self& self, Visitor& member) {
    member("session", self.Session);
    member("startedAt", self.StartedAt);
    member("startRpm", self.StartRpm);
    member("closing", self.Closing);
    member.IfPresent("failure", self.Failure);
}
JsonValue StopCoastState::ToJson() const { return WriteMembers(*this); }
std::optional<StopCoastState> StopCoastState::FromJson(const JsonValue& v) {
    if (Js::IsNullish(v)) return std::nullopt;
    return ReadMembers<StopCoastState>(v);
}

}  // namespace Torvane::Physics
