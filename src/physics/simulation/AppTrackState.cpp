#include "physics/simulation/AppTrackState.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

JsonValue AppTrackState::ToJson() const {
    MemberWriter member;
    member("LengthM", LengthM);
    member("StepM", StepM);
    member("HalfWidthM", HalfWidthM);
    member("KerbM", KerbM);
    member("VergeM", VergeM);
    member("RoadGrip", RoadGrip);
    member("RoadDragMs2", RoadDragMs2);
    member("EnvelopeGrip", EnvelopeGrip);
    member("EnvelopeBrake", EnvelopeBrake);
    member("Endless", Endless);
    member("OdoM", OdoM);
    member("TopKph", TopKph);
    member("PosX", PosX);
    member("PosY", PosY);
    member("Psi", Psi);
    member("Index", Index);
    member("S", S);
    member("Offset", Offset);
    member("SteerInput", SteerInput);
    member("SteerState", SteerState);
    member("SteerAngle", SteerAngle);
    member("Reverse", Reverse);
    member("LatAccel", LatAccel);
    member("Surface", Surface);
    member("Off", Off);
    member("Wall", Wall);
    member("WrongWay", WrongWay);
    member("ImpactMs", ImpactMs);
    member("WallS", WallS);
    member("WrongWayS", WrongWayS);
    member("Lap", Lap);
    member("Timing", Timing);
    member("LapStartMs", LapStartMs);
    member("LapMs", LapMs);
    member("LastLapMs", LastLapMs);
    member("BestLapMs", BestLapMs);
    member("Progress", Progress);
    member("LapOffs", LapOffs);
    member("LastLapOffs", LastLapOffs);
    member("GripUse", GripUse);
    member("Curve", Curve);
    member("LimitKph", LimitKph);
    member("GripMs2", GripMs2);
    DriftState::Write(member);
    return member.Object;
}

}  // namespace Torvane::Physics
