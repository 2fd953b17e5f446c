#pragma once

#include <optional>
#include <span>
#include <vector>

#include "physics/simulation/Afterfire.h"
#include "physics/simulation/AirPath.h"
#include "physics/simulation/AutomaticTransmission.h"
#include "physics/simulation/Circuit.h"
#include "physics/simulation/Controls.h"
#include "physics/simulation/Cylinders.h"
#include "physics/simulation/DragRace.h"
#include "physics/simulation/Drivetrain.h"
#include "physics/simulation/EngineDamage.h"
#include "physics/simulation/EngineOutput.h"
#include "physics/simulation/GearShift.h"
#include "physics/simulation/GearboxDamage.h"
#include "physics/simulation/Induction.h"
#include "physics/simulation/PhysicsState.h"
#include "physics/simulation/SimEvent.h"
#include "physics/simulation/SimulationConfig.h"
#include "physics/simulation/StartupAfterfire.h"
#include "physics/simulation/Throttle.h"
#include "physics/simulation/VehicleSystems.h"

namespace Torvane::Physics {

/// One engine and the vehicle around it, advanced in fixed steps. It reads no clock and draws its random numbers from
/// its own state, so that equal inputs give equal runs. One thread at a time.
class Simulation {
public:
    /// controls and initialState (a snapshot or a part of one) may be missing; now is the time in ms at which the
    /// clock starts.
    Simulation(const JsonValue& config, const JsonValue& controls, const JsonValue& initialState, double now);
    Simulation(const Simulation&) = delete;
    Simulation& operator=(const Simulation&) = delete;

    /// Replaces members of the configuration. Another engine is accepted only while the engine is off.
    void Configure(const JsonValue& patch);
    void SetControls(const JsonValue& patch);
    void SetControls(std::span<const ControlValue> values);
    /// Runs {"type": …, arguments}; a bare text is a command without arguments.
    void Command(const JsonValue& message);
    /// Advances by dt seconds, at most 0.05. time is the clock after the step in ms.
    void Step(double dt, std::optional<double> time = std::nullopt);

    JsonValue Snapshot() const;
    /// What the finer models keep beside the snapshot, for tests and tools.
    JsonValue LayerState() const;
    /// Moves the queued events to the end of the list and returns their number.
    std::size_t DrainEvents(std::vector<SimEvent>& output);
    std::size_t PendingEventCount() const { return _events.size(); }

    const Text& EngineState() const { return _engineState; }
    double Rpm() const { return _rpm; }
    double SimTime() const { return _fixedPhysics.SimTime; }

    // What a published frame copies. The records are live: the next call on the simulation changes them.
    const Text& FrameEngineType() const { return _config.Profile.Id; }
    bool FramePressed() const { return _pressed; }
    bool FrameBrakeHeld() const { return _brakeHeld; }
    bool FrameSlowMotion() const { return _slowMotion; }
    bool FrameStartHoldActive() const { return _startHoldActive; }
    double FrameTargetRpm() const { return _targetRpm; }
    double FrameLastThrottle() const { return _lastThrottle; }
    double FrameLiftDrop() const { return _liftDrop; }
    double FrameIdleNoiseSeed() const { return _idleNoiseSeed; }
    double FrameRevLimiter() const { return _revLimiter; }
    double FrameRevMatchBlip() const { return _revMatchBlip; }
    double FrameShiftTorqueCut() const { return _shiftTorqueCut; }
    double FrameShiftJolt() const { return _shiftJolt; }
    double FrameLastSelectedGear() const { return _lastSelectedGear; }
    double FrameCrankDegrees() const { return _crankDegrees; }
    double FrameDisplayCrankDegrees() const { return _displayCrankDegrees; }
    double FrameRotaryVisualDegrees() const { return _rotaryVisualDegrees; }
    double FrameLastFiringIndex() const { return _lastFiringIndex; }
    double FrameFiringFlash() const { return _firingFlash; }
    double FrameCrankStartedAt() const { return _crankStartedAt; }
    double FrameCatchStartedAt() const { return _catchStartedAt; }
    double FrameEngineSession() const { return _engineSession; }
    double FrameVisualTime() const { return _visualTime; }
    double FrameSlowMotionScale() const { return slowMotionScale(); }
    double FrameEngineTemperatureC() const { return _engineTemperatureC; }
    double FrameCombustionHeat() const { return _combustionHeat; }
    double FrameCombustionTorqueDrive() const { return _combustionTorqueDrive; }
    double FrameCombustionTorqueMean() const { return _combustionTorqueMean; }
    bool FrameBrakes() const { return _config.AppBehavior.Brakes; }
    double FrameBrakeTempC() const { return _appBrakeTempC; }
    double FrameBrakeFade() const { return AppBrakeFade(_appBrakeTempC); }
    const std::optional<ShiftStateData>& FrameShiftState() const { return _shiftState; }
    const std::optional<StopCoastState>& FrameStopCoast() const { return _stopCoast; }
    const ThrottleState& FrameThrottleState() const { return _throttleState; }
    const EngineFlowState& FrameEngineFlow() const { return _engineFlow; }
    const PhysicsStateData& FramePhysicsState() const { return _physicsState; }
    const DrivetrainState& FrameDrivetrain() const { return _drivetrain; }
    const AfterfireStateData& FrameAfterfireState() const { return _afterfireState; }
    const StartupAfterfireState& FrameStartupAfterfire() const { return _startupAfterfire; }
    const std::vector<CylinderState>& FrameCylinderStates() const { return _cylinderStates; }
    const FixedPhysicsState& FrameFixedPhysics() const { return _fixedPhysics; }
    const ChallengeStateData& FrameChallengeState() const { return _challengeState; }
    const LaunchControlState& FrameLaunchControl() const { return _launchControl; }
    const DragRaceState& FrameDragRace() const { return _dragRace; }
    const std::optional<AppTrackState>& FrameAppTrack() const { return _appTrack; }
    const AutomaticTransmissionState& FrameAutomaticTransmission() const { return _automaticTransmission; }
    const JsonValue& FrameFaultChallenge() const { return _faultChallenge; }
    const ControlsState& FrameControls() const { return _controls; }
    const SystemsState& FrameSystems() const { return _systems; }
    const DamageState* FrameCurrentDamage() const { return _damage.get(); }
    const TransmissionDamageState* FrameCurrentTransmissionDamage() const { return _transmissionDamage.get(); }

    /// The share of their strength that brakes keep at this temperature.
    static double AppBrakeFade(double tempC);
    /// "1:23.456", or "--:--.---" without a time.
    static Text AppTrackLapText(double ms);

private:
    /// A fault that the user has to find.
    enum class Fault { None, TurboLeak, IntakeBlock, Misfire, FuelStarve, ClutchSlip, Other };

    /// Charge of the battery that a start needs.
    static constexpr double MinBatterySoc = 0.08;

    struct MutationScope {
        double OldGear;
        bool OldTransmissionFailure;
    };

    // Simulation.cpp: the order of a step, the engine speed, the coupling to the vehicle systems.
    void stepEnginePhysics(double dt, double now);
    void stepCranking(double dt, double now, double redline);
    void stepCatching(double dt, double now, double redline);
    void stepRunning(double dt, double now, double redline);
    void stepStopping(double dt, double now, double redline);
    void detectLift(double idle, double redline);
    void approachTargetRpm(double dt, const DrivelineResult& driveline, double gear, double freeTarget, double redline);
    /// What the driver asks for: 0 at the idle opening, 1 fully open.
    double throttleOpening() const;
    /// Where the engine speed would settle out of gear.
    double freeTargetRpm(double redline) const;
    void advanceAutomaticThrottle(double dt);
    MutationScope beginMutation();
    void endMutation(const MutationScope& scope);
    void applyFaultChallenge();
    void refreshSystems(double dt);
    void enforceSystemsSupply();
    void appDieselFuelDensity();
    double slowMotionScale() const;
    bool running() const { return _engineState == "on" || _engineState == "catching"; }
    /// Running down after a stop; an aborted start has no run-down.
    bool coasting() const { return _engineState == "stopping" && _stopCoast; }
    /// The engine that the user builds has an idle speed of its own.
    double limiterIdleRpm() const { return _config.Profile.OpenTuned ? _config.EngineBuild.IdleRpm : _controls.IdleRpm; }

    // Commands.cpp
    void releaseStart();
    void setGear(double gear);
    void restoreDamage(const JsonValue& damage);
    void renewEngine();
    void repairEngine();
    void rebuildComponents();
    void repairTransmission();
    void setInvincible(bool enabled, bool repair);
    void serviceSystems(const Text& service);

    // Snapshot.cpp
    template <class Self, class Visitor>
    static void Members(Self& self, Visitor& member);
    void restore(const JsonValue& state);

    // Events.cpp
    void emit(SimEvent event);
    void emitControls(std::optional<double> throttle, std::optional<bool> pressed);
    void emitChallenge();
    void emitFailure(FailureTarget target, Text reason);
    void emitCloseEngine(double delayMs, Text reason);
    void setPresetStatus(Text message);
    void burst(Text kind, double volume, std::optional<AfterfireBurstModel> model = std::nullopt);

    // Controls.cpp
    bool takesControl(std::string_view key) const;
    void setControl(const Text& key, double value);
    void mirrorFlags();
    void zeroThrottle();

    // EngineStart.cpp: start, stop and sessions.
    bool start(std::optional<double> session);
    void abortStart();
    void stop(std::optional<double> session);
    void closeEngine();
    void runDown(std::optional<bool> failure);
    void beginCatching(double time);
    void setEngineState(Text state, Text reason);
    double nextSession(std::optional<double> requested);
    void resetSession();
    void resetManifold();

    // Throttle.cpp
    void updateThrottleModel(double dt, double now);
    void resetThrottleModel();
    double nextIdleNoiseRandom();

    // AirPath.cpp
    void updateEnginePhysics(double dt);
    void updateBoost(double dt);
    void updateManifold(double dt, double load);
    void updateVolumetricEfficiency(double dt);
    void updateIntakeAir();
    void updateFuel(double dt);
    std::optional<InductionSwap> inductionSwap() const;
    /// Of the factory's kind, in a tune that follows reality.
    bool factoryInduction() const;
    double intakeRunnerLengthM() const;

    // EngineOutput.cpp
    /// At the present speed and manifold pressure.
    EngineOutput calculateEngineOutput(double throttleArea);
    double calibratedPresetTorqueAt(double rpmFraction, double throttleArea, double boostKpa) const;
    /// What heat leaves of the torque, at least the floor.
    double heatFactor(double floor) const;
    /// With the speed of piston or rotor at the present engine speed.
    const GeometryView& currentGeometry();
    double operatingRedline() const;
    double appFmepBar(double rpmValue, bool diesel) const;
    double appSweptVolumeM3() const;
    /// None unless faults act where they sit.
    Fault appActiveFault() const { return _config.AppBehavior.PhysicalFaults ? _fault : Fault::None; }
    double faultTorqueFactorAt(double rpmFraction) const;
    double appFaultTorqueFactor() const;
    double appFuelStarveLambda(double dt, bool fuelCut, double lambda, double rpmFraction, double throttleArea);
    std::optional<double> appFaultExhaustTempC(std::optional<double> shown) const;

    // RevLimiter.cpp
    double limiterCutRpm(double redline) const;
    void updateRevLimiterState();
    void updateSportLimiter(double cutRpm, double resumeRpm);
    double sportLimiterTarget(double target, double demand, bool engaged, double rate, double redline) const;
    void integrateLimiterCoast(double dt, const DrivelineResult& driveline);
    void pulseLimiterAndPrompt(bool withGearPrompt);
    void clearRevLimiter();

    // EngineTemperature.cpp: coolant and fuel use.
    struct FuelLosses {
        double LossW;     ///< pumping and friction, W
        double EtaMax;    ///< best efficiency
        double LhvJkg;    ///< heating value, J/kg
        double CycleM3S;  ///< swept volume, m³/s
    };
    void updateEngineTemperature(double dt);
    double appThermostatTarget(double target, double cooling) const;
    FuelLosses appFuelLosses(double rpmValue, bool diesel) const;
    double appBsfcFuelKgS() const;

    // Diesel.cpp
    bool appDieselModel() const { return _config.AppBehavior.DieselPhysics(_config.Profile); }
    double appDieselMapKpaAt(double rpmValue) const;
    double appDieselAirAt(double rpmValue) const;
    double appDieselTorqueNm(double torqueNm, double rpmValue, double redline) const;
    void appDieselPublish(double dt);

    // Crank.cpp
    void advanceCrank(double dt);
    /// crankDegrees within 0..720, 0 when it is no number.
    double cycleAngle() const;
    double firingIndexAt(double degrees) const;
    double headerRunnerLength(const FiringEvent& event) const;
    void syncCylinderRunnerGeometry();
    /// Time that a pressure wave takes from the cylinder to the end of the pipe, s.
    double exhaustRouteDelay(const CylinderState& cylinder) const;

    // Cylinders.cpp
    /// What all cylinders that fire in a step have in common.
    struct Firing {
        double AirKg;  ///< of one charge, kg
        double FuelEnergy;
        double LoadFactor;
        double Burn;
        double GasC;     ///< °C
        double Advance;  ///< degrees
        double CompressionRatio;
        double Coupling;
        double Knock;  ///< 0..1
    };
    void resetCylinderPhysics();
    double ignitionAdvanceDegrees(double rpmFraction, double load) const;
    void updateCylinderCombustion(double dt);
    void fireCylinder(CylinderState& cylinder, const Firing& firing, bool brokenIgnition);
    void synchronizeLimiterCylinders();
    void updateCombustionTorqueCoupling(double dt);

    // Afterfire.cpp
    double afterfireRandom();
    void resetAfterfireState(bool cold);
    bool requestAfterfire(std::optional<Text> kind, double strength);
    void appDownshiftAfterfire();
    void updateAfterfirePhysics(double dt, double now);
    void playBlowOff(double energy, Text reason);
    void moveAfterfireWaves();
    void launchAfterfireWave(const Text& kind, double energy);

    // StartupAfterfire.cpp
    void resetStartupAfterfire(double session);
    void advanceStartupAfterfire(double now);
    void armStartupAfterfire(double now, double span);
    void popOnTheWayDown(double now, double span, double settledRpm);

    // Drivetrain.cpp
    GearSelection transmissionForGear(double gearIndex) const;
    double rpmAtVehicleSpeed(double speedKph, double gearIndex) const;
    void resetDrivetrain(double speedKph);
    DrivelineResult updateDrivetrain(double dt, double freeTarget, double idle, double redline, double throttleArea);
    struct ClutchTorque {
        double EngineNm;     ///< N·m
        double StructureNm;  ///< what the parts have to carry, N·m
        double Efficiency;   ///< from the clutch to the wheels, 0..1
    };
    ClutchTorque clutchTorque(double throttle, bool engaged);
    void updateDrivelineCompliance(double dt, const ClutchTorque& torque, double pumpNm, double shaftRpm, double lock,
                                   double overrun);
    void tellDriftModel(double askN, double topWheelMs);
    double electronicLimitKph() const;
    /// The engine speed that the free engine and the wheels agree on, rpm.
    double coupledTargetRpm(double freeTarget, double wheelRpm, double lock, double idle, double redline, double throttle) const;
    double clutchTarget(double idle, double throttle, double speedKph) const;
    void moveClutch(double dt, double target, double throttle);
    /// Nothing turns or pulls in neutral.
    void releaseDrivetrain();
    void exciteDrivelineLash(double direction, double mismatch, double intensity);
    double appEngineDragNm(double rpm, double rpmFraction) const;
    double appCoastCrankTorqueNm(double dragNm) const;
    double appDriveTractionN() const;
    double appClutchTransmittedNm(double engineTorque) const;
    double appClutchSlipStep(double dt, double engineTorque, double clutch, bool engaged, double shaftRpm, double redline);
    double appLaunchSlipRpm(double idle, double redline, double throttle, double gearIndex) const;

    // GearShift.cpp
    void shift(double delta);
    /// True while a shift owns the engine speed.
    bool advanceShiftState(double now, double dt);
    void playShiftJolt(const Text& direction);

    // AutomaticTransmission.cpp: automatic gearbox and launch control.
    void updateAutomaticTransmission(double now, double throttleArea);
    double scheduledShift(double throttle) const;
    double adaptiveShift() const;
    std::optional<double> dynoPeakPowerRpm(double redline) const;
    ShiftPoints recommendedAutoShiftPoints() const;
    ShiftPoints appShiftPoints(double pedal) const;
    void appTrackShiftPedal(double now);
    bool appDriftHoldsGear() const;
    void launchToggle();

    // Brakes.cpp
    double appBrakeScale() const;
    /// The strongest brake that any model may apply.
    double appBrakeMost() const;
    void appBrakeHeat(double dt, double forceN, double speedMs, double massKg);
    void appBrakeCool();

    // Circuit.cpp
    struct TrackForces {
        double Traction = 1;
        double Brake = 1;
        double DragMs2 = 0;  ///< m/s²
    };
    void appTrackEnter(const JsonValue& message);
    void appTrackLeave();
    void appTrackRestart(bool clearBest);
    void appTrackRescue();
    void appTrackSteer(double value);
    void appTrackSetReverse(bool on);
    void appTrackSetHandbrake(bool on);
    TrackForces appTrackForces(double dt, double speedKph, double grip);
    void appTrackAdvance(double dt, double speedBeforeKph, double speedAfterKph, double grip, double now);
    double appTrackDrag(double dt, double speedMs);
    double hitWalls(double dt, double speedMs, double heading, double offset);
    void judgeSurface(double offset);
    void countLap(double at);

    // Drift.cpp
    void appTrackSetDrift(bool on);
    void appDriftForces(double dt, double speedMs, double grip);
    void appDriftScore(double dt, double speedMs, bool counts);
    void appDriftBank();
    void appDriftHit();
    void appDriftLand(double speedKph);

    // DragRace.cpp: drag race and challenges.
    void startDrag(const JsonValue& aiTime);
    void cancelDrag();
    void updateDragRace(double now, double dt);
    void liftDragThrottle();
    void updateChallengeMetrics(double dt);
    void resetChallenge(std::optional<Text> mode);

    // EngineDamage.cpp
    /// Finds the records of this engine type or begins them; after every change of the type or of all records.
    void linkDamage();
    std::shared_ptr<CylinderDamage> damageCylinderState(double cyl);
    bool damageSimulationActive() const { return _config.LifetimeSimulationEnabled || _config.RiskOverrideActive; }
    void updateEngineDamage(double dt);
    struct EngineStress;
    EngineStress measureStress(double dt);
    double wearParts(double dt, const EngineStress& stress);
    void damageCylinder(double exhaustC);
    double chooseDamageCylinder();
    double appLimiterRisk(double dt, double redline);
    void failCurrentEngine(const Text& reason);

    // GearboxDamage.cpp
    TransmissionDamageState& updateTransmissionDamage(double dt, double activeThrottle, double redline);
    TransmissionDamageState& registerTransmissionShift(const Text& direction, double rawRoadTarget, double fromRpm,
                                                       double redline, double idle);
    void failCurrentTransmission(const Text& reason);

    /// The document belongs to the simulation; repairs also change a few members of the bound view.
    SimulationConfig _config;
    ControlsState _controls;
    std::vector<SimEvent> _events;
    JsonValue _faultChallenge;
    Fault _fault = Fault::None;  ///< the active one of the challenge

    // The engine. Speeds in rpm, angles in degrees.
    Text _engineState = "off";  ///< "off", "cranking", "catching", "on" or "stopping"
    double _engineSession = 0;  ///< tells one run of the engine from the next
    bool _startHoldActive = false;
    double _crankStartedAt = 0;  ///< ms
    double _catchStartedAt = 0;  ///< ms
    std::optional<StopCoastState> _stopCoast;
    // The flags of the controls as the sub-models see them; the simulation itself may press and release.
    bool _pressed = false;
    bool _brakeHeld = false;
    bool _slowMotion = false;
    double _rpm = 0;
    double _targetRpm = 0;
    double _lastThrottle = 0;                  ///< throttle area of the step before, %
    double _liftDrop = 0;                      ///< how far the throttle was lifted, %
    double _visualTime = 0;                    ///< runs slower in slow motion, s
    double _automaticThrottleAccumulator = 0;  ///< s
    FixedPhysicsState _fixedPhysics;
    PhysicsStateData _physicsState;
    EngineFlowState _engineFlow;
    GeometryView _geometry;
    std::optional<LastEngineOutput> _lastEngineOutput;

    ThrottleState _throttleState;
    double _idleNoiseSeed = 1511519005;

    double _crankDegrees = 0;
    double _displayCrankDegrees = 0;  ///< as shown, slower in slow motion
    double _rotaryVisualDegrees = 0;  ///< of a rotor, over 1080
    double _lastFiringIndex = 0;
    double _firingFlash = 0;  ///< 0..1
    std::vector<CylinderState> _cylinderStates;
    double _combustionTorqueDrive = 1;  ///< ripple on the torque
    double _combustionTorqueMean = 1;

    double _engineTemperatureC = 28;  ///< coolant, °C
    double _combustionHeat = 0;       ///< 0..1

    double _revLimiter = 0;  ///< the indicator, 0..1
    bool _limiterFuelCut = false;
    double _lastLimiterEvent = -JsMath::Infinity;    ///< ms
    double _sportCutStartedAt = -JsMath::Infinity;   ///< ms
    double _sportFuelResumedAt = -JsMath::Infinity;  ///< ms

    // What the active fault does, and what the engine would do without it.
    double _appNominalBoostKpa = 0;
    double _appNominalMapKpa = 101.3;
    double _appFaultAirRatio = 1;
    double _appFaultMixtureRatio = 1;
    double _appFaultEgtRiseC = 0;  ///< °C
    double _appKnockDeg = 0;       ///< from a tune beyond its fuel, degrees

    double _appDieselEgtC = JsMath::NaN;  ///< °C
    double _appDieselFreshAirKgS = 0;
    double _appDieselMapKpa = 101.3;

    AfterfireStateData _afterfireState;
    StartupAfterfireState _startupAfterfire;
    double _appAfterfireShiftStart = JsMath::NaN;  ///< the last downshift that was looked at, ms
    double _lastBovEvent = -JsMath::Infinity;      ///< ms

    // Wear and damage.
    JsKeyedMap<DamageState> _damageByEngine;
    JsKeyedMap<TransmissionDamageState> _transmissionDamageByEngine;
    std::shared_ptr<DamageState> _damage;  ///< of this engine type
    std::shared_ptr<TransmissionDamageState> _transmissionDamage;
    double _appLimiterDuty = 0;
    double _appLimiterDutySlow = 0;

    // The vehicle.
    DrivetrainState _drivetrain;
    double _appClutchSlipRpm = 0;
    bool _appLevelGround = false;
    std::optional<ShiftStateData> _shiftState;
    double _lastSelectedGear = 0;
    double _revMatchBlip = 0;    ///< 0..1
    double _shiftTorqueCut = 0;  ///< 0..1
    double _shiftJolt = 0;       ///< 0..1
    AutomaticTransmissionState _automaticTransmission;
    bool _automaticShiftRequested = false;
    double _appShiftPedal = 0;              ///< remembered, 0..1
    double _appShiftPedalAt = JsMath::NaN;  ///< ms
    LaunchControlState _launchControl;
    double _appBrakeTempC = 25;  ///< °C
    bool _appBrakeHot = false;   ///< the driver was told
    double _appBrakeNow = 1;     ///< strength in this step
    SystemsConfig _systemsConfig;
    SystemsState _systems;

    std::optional<AppTrackState> _appTrack;
    DragRaceState _dragRace;
    ChallengeStateData _challengeState;
};

}  // namespace Torvane::Physics
