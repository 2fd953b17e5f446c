#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "base/Text.h"
#include "physics/simulation/Simulation.h"

// What the rest of the app knows of the simulation. Groups that need nothing more are the simulation's own records;
// their headers give the units. Times are simulation ms, unless their name says otherwise.
namespace Torvane::Runtime {

using Physics::EngineStateKind;

struct BrakeFrame {
    /// The brakes heat up in this simulation.
    bool Present = false;
    double TempC = 0;
    /// The share of their strength that they keep.
    double Fade = 1;
};

struct ShiftFrame : Physics::ShiftStateData {
    /// A gear change is under way; the rest is empty otherwise.
    bool Active = false;
    Physics::ShiftDirection DirectionKind = Physics::ShiftDirection::None;
};

struct StopCoastFrame : Physics::StopCoastState {
    /// The engine runs down; the rest is empty otherwise.
    bool Active = false;
};

struct CylinderFrame : Physics::CylinderReadings {
    bool HasDamage = false;
    /// Zero without a record.
    Physics::CylinderDamage Damage;
};

struct ComponentWearFrame : Physics::ComponentWear {
    bool Present = false;
};

struct DamageFrame {
    /// The simulation keeps a record for this engine; the rest is empty otherwise.
    bool Present = false;
    double Health = 0, Wear = 0;
    double ThermalDebt = 0, KnockDebt = 0, OverRevDebt = 0, Knock = 0;
    Text Fault;
    bool Failed = false;
    double OutputFactor = 0;
    std::optional<double> SelectedCylinder;
    double HighLoadSeconds = 0;
    ComponentWearFrame Piston, Seal, Bearing;

    /// For display. High load is reported all the time, so its text is made here, not when it happens.
    Text FormatLastEvent() const;
    /// Absent while a high-load event is pending.
    std::optional<Text> LastEvent;
    bool HighLoadEventPending = false;
    double HighLoadEventSeconds = 0;
    Text HighLoadEventTarget;
};

struct TransmissionDamageFrame : Physics::TransmissionDamageState {
    bool Present = false;
};

enum class DragRaceStage : std::uint8_t { Idle, Countdown, Run, Finished, Other };

struct DragRaceFrame : Physics::DragRaceState {
    DragRaceStage StageKind = DragRaceStage::Idle;
};

/// The car on its circuit: metres, radians, m/s.
struct TrackFrame {
    /// False away from a circuit; the rest is empty then.
    bool Present = false;
    double S = 0, LengthM = 0;
    int Lap = 0;
    bool Timing = false;
    double LapMs = 0, LastLapMs = 0, BestLapMs = 0;
    double Offset = 0;
    bool Off = false;
    double X = 0, Y = 0, Heading = 0;
    /// Of the front wheels.
    double Steer = 0;
    double LatAccel = 0;
    bool Reverse = false, Wall = false, WrongWay = false;
    int Surface = 0;
    int LapOffs = 0, LastLapOffs = 0;
    double GripUse = 0, Curve = 0, LimitKph = 0, GripMs2 = 0;
    /// In force, not merely on its way out.
    bool Drift = false;
    bool Handbrake = false;
    // Only while the car slides in drift mode
    double Slip = 0, RearSlide = 0, SpinRear = 0;
    double WheelMs = 0;
    bool Drifting = false;
    double DriftRun = 0, DriftTotal = 0, DriftBest = 0;
    bool Endless = false;
    double OdoM = 0, TopKph = 0;
};

struct AutomaticTransmissionFrame {
    Text Mode;
    std::optional<double> UpshiftRpm, DownshiftRpm;
    double ShiftDurationMs = 0, LaunchRpm = 0, LastShiftAt = 0;
};

struct FaultChallengeFrame {
    bool Active = false;
    std::optional<Text> Fault;
};

/// One publication of the simulation. Its holder may read it until the next bridge update; nothing changes it meanwhile.
struct SimFrame {
    SimFrame();

    // Of the host
    std::int32_t Epoch = 0;
    /// Of the publication, from 1 in every epoch.
    std::int64_t Sequence = 0;
    /// The last message that had its effect.
    std::int64_t AppliedCommandSeq = 0;
    std::int64_t Steps = 0;
    double DroppedTimeMs = 0;
    bool Paused = false;
    /// Host clock.
    double PublishedAtMs = 0;
    bool Failed = false;
    std::optional<Text> FailureMessage;

    /// Filled from a simulation.
    bool HasState = false;
    Text EngineType;
    EngineStateKind EngineState = EngineStateKind::Off;
    Text EngineStateName;
    double EngineSession = 0;
    bool Pressed = false, BrakeHeld = false, SlowMotion = false, StartHoldActive = false;
    BrakeFrame Brakes;

    double Rpm = 0, TargetRpm = 0, LastThrottle = 0, LiftDrop = 0, IdleNoiseSeed = 0;
    double RevLimiter = 0, RevMatchBlip = 0, ShiftTorqueCut = 0, ShiftJolt = 0, LastSelectedGear = 0;
    double CrankDegrees = 0, DisplayCrankDegrees = 0, RotaryVisualDegrees = 0;
    double LastFiringIndex = 0, FiringFlash = 0;
    double CrankStartedAt = 0, CatchStartedAt = 0;
    /// In seconds; slower in slow motion.
    double VisualTime = 0;
    double SlowMotionScale = 1;
    double EngineTemperatureC = 0, CombustionHeat = 0, CombustionTorqueDrive = 0, CombustionTorqueMean = 0;

    ShiftFrame ShiftState;
    StopCoastFrame StopCoast;
    Physics::ThrottleState ThrottleState;
    /// See IsFull and HasAfterfire for what it knows.
    Physics::EngineFlowState EngineFlow;
    Physics::PhysicsStateData PhysicsState;
    Physics::DrivetrainState Drivetrain;
    /// With the waves in the pipe.
    Physics::AfterfireStateData AfterfireState;
    Physics::StartupAfterfireState StartupAfterfire;
    Physics::FixedPhysicsState FixedPhysics;
    Physics::ChallengeStateData ChallengeState;
    Physics::LaunchControlState LaunchControl;
    DragRaceFrame DragRace;
    TrackFrame Track;
    AutomaticTransmissionFrame AutomaticTransmission;
    FaultChallengeFrame FaultChallenge;
    Physics::ControlsState Controls;
    /// With the alerts.
    Physics::SystemsState Systems;
    DamageFrame Damage;
    TransmissionDamageFrame TransmissionDamage;
    std::vector<CylinderFrame> Cylinders;
};

/// Fills everything but the host's own fields. Allocates nothing once a frame has held an engine of this size.
void CopyToFrame(const Physics::Simulation& simulation, SimFrame& frame);

/// Oxygen in the dry exhaust, in percent.
namespace ExhaustGas {
inline constexpr double AirO2Percent = 20.9;
/// NaN for a lambda that is none.
double DryO2Percent(double lambda);
/// Fresh air where nothing burns.
double DisplayO2Percent(const Physics::EngineFlowState& flow);
}  // namespace ExhaustGas

}  // namespace Torvane::Runtime
