#include "physics/simulation/VehicleSystems.h"

#include "physics/simulation/Members.h"

namespace Torvane::Physics {

template <class Self, class Visitor>
void SystemsAlert::Members(Self& self, Visitor& member) {
    member("code", self.Code);
    member("label", self.Label);
    member("severity", self.Severity);
}
JsonValue SystemsAlert::ToJson() const { return WriteMembers(*this); }

template <class Self, class Visitor>
void SystemsState::Members(Self& self, Visitor& member) {
    member("oilPressureBar", self.OilPressureBar);
    member("oilTempC", self.OilTempC);
    member("oilLevel", self.OilLevel);
    member("coolantTempC", self.CoolantTempC);
    member("gearboxTempC", self.GearboxTempC);
    member("voltage", self.Voltage);
    member("batterySoc", self.BatterySoc);
    member("fuelLiters", self.FuelLiters);
    member("fuelCapacityLiters", self.FuelCapacityLiters);
    member("fuelFlowLph", self.FuelFlowLph);
    member("fuelUsedLiters", self.FuelUsedLiters);
    member("torqueNm", self.TorqueNm);
    member("powerKw", self.PowerKw);
    member("wheelPowerKw", self.WheelPowerKw);
    member("load", self.Load);
    member("boostBar", self.BoostBar);
    member("mapBar", self.MapBar);
    member("intakeTempC", self.IntakeTempC);
    member("exhaustTempC", self.ExhaustTempC);
    member("lambda", self.Lambda);
    member("airFlowGps", self.AirFlowGps);
    member("ignitionAdvanceDeg", self.IgnitionAdvanceDeg);
    member("knock", self.Knock);
    member("health", self.Health);
    member("slipRpm", self.SlipRpm);
    member("distanceM", self.DistanceM);
    member("wheelAngleRad", self.WheelAngleRad);
    member("alerts", self.Alerts);
}
JsonValue SystemsState::ToJson() const { return WriteMembers(*this); }

}  // namespace Torvane::Physics
