#pragma once

#include "physics/simulation/TestCar.h"

namespace Torvane::Physics {

/// The rooms of a simulation without their simulation: a test sets the numbers that it is about and calls one of them.
/// The plain car of TestConfig() stands with its engine running, and its parts wear.
struct TestBench {
    TestBench() {
        Config.LifetimeSimulationEnabled = true;
        State.EngineState = EngineStateKind::On;
        State.Controls.IdleRpm = State.Rpm = Config.Profile.DefaultIdle;
        State.Controls.Redline = Config.Profile.DefaultRedline;
        State.Systems = VehicleSystems::CreateState(Config.Systems, JsonValue());
        Damage.Use(Config.Profile.Id);
        Engine.UseConfig();
        Cylinders.Reset();
    }

    void At(double ms) { State.FixedPhysics.SimTime = ms; }
    /// In this gear with a closed clutch, as fast as that engine speed drives the car.
    void Drive(double gear, double rpm) {
        State.Controls.Gear = gear;
        State.Rpm = rpm;
        State.Drivetrain.Clutch = 1;
        State.Drivetrain.SpeedKph = rpm / Config.Transmission.RpmAt(1, gear);
    }
    /// What happened since the last call.
    std::vector<SimEvent> Happened() {
        std::vector<SimEvent> events;
        Events.Drain(events);
        return events;
    }
    std::string Said() { return MessagesIn(Happened()); }

    SimulationConfig Config = SimulationConfig::Bind(TestConfig());
    SimulationState State;
    EventQueue Events{State};
    DamageRecords Damage;

    Physics::Engine Engine{Config, State, Damage.Engine};
    RevLimiter Limiter{Config, State, Events};
    Physics::Crank Crank{Config, State, State};
    Physics::Cylinders Cylinders{Config, State, State.FixedPhysics, State, Engine, Limiter, Crank, Damage.Engine};
    EngineWear Wear{Config, State, State.EngineFlow, Engine, Limiter, Cylinders, Damage.Engine};
    Physics::Throttle Throttle{Config, State, State.ThrottleState, State.IdleNoiseSeed};
    BlowOffValve BlowOff{Events};
    Physics::Afterfire Afterfire{Config, State, State.AfterfireState, State.StartupAfterfire, Damage.Engine, Events};
    Physics::Brakes Brakes{Config, Events};
    Physics::Circuit Circuit{Config, Events, Brakes};
    Physics::Gearbox Gearbox{Config, State, Damage.Gearbox, Afterfire, BlowOff, Events};
    Physics::Driveline Driveline{Config, State, State.Drivetrain, Engine, Limiter, Gearbox, Brakes, Circuit};
    Physics::DragRace DragRace{Config, State, Events, Circuit, Gearbox};
    Physics::ShiftProgram ShiftProgram{Config, State, Circuit, Gearbox};
};

}  // namespace Torvane::Physics
