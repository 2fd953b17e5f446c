#pragma once

#include <cstdint>
#include <vector>

#include "physics/values/JsonValue.h"

namespace Torvane::Audio {

enum class EngineFamily : std::int32_t {
    CrossplaneV8,
    FlatplaneV8,
    V6,
    V10,
    V12,
    W16,
    W32,
    Inline3,
    Inline4,
    Inline5,
    Inline6,
    Boxer4,
    Flat6,
    Rotary,
    Bike4,
    DieselInline,
    DieselV8,
    SingleCylinder
};

/// One firing of the engine's cycle.
struct FiringSlot {
    float Deg = 0;  ///< in the cycle
    std::int32_t Bank = 0;
    float Gain = 1;
    float DelayMs = 0;  ///< how much later its sound comes
};

/// A peaking band of the engine's own equaliser.
struct Formant {
    float Hz, Q, GainDb;
};

/// Everything about an engine's sound that stays while it runs, derived once from its tune.
class EngineAudioProfile {
public:
    /// config is the tune's configuration of the simulation. Throws when it has no profile; whatever else is missing
    /// falls back to a default.
    static EngineAudioProfile FromConfig(const Physics::JsonValue& config);

    // The engine
    Text Id, Label, Character, Layout;
    EngineFamily Family = EngineFamily::CrossplaneV8;
    std::int32_t Cylinders = 4;
    double DisplacementL = 2;
    float IdleRpm = 800, RedlineRpm = 7000;
    bool Diesel = false, Rotary = false;
    std::vector<FiringSlot> Firing;  ///< by rising angle, at least one
    std::int32_t Banks = 1;          ///< 1 to 4
    static constexpr float CycleDeg = 720;

    // What feeds it
    bool Turbo = false, TurboSequential = false, HasBov = false;
    std::int32_t TurboCount = 0;
    float MaxBoostKpa = 0;
    float BovRelease = 0.23f;  ///< how long the blow-off valve stays open, s
    bool Supercharged = false, Centrifugal = false;
    bool ScBypass = true;
    float ScDriveRatio = 2.2f;
    float ScMaxRpm = 0;           ///< 0 is unlimited
    float ScDisplacementL = 0;    ///< 0 is unknown
    Text ScType;                  ///< "twin-screw", "roots" or "centrifugal"
    float ScWhinePerRev = 6.57f;  ///< pressure pulses
    float ScMeshOrder = 5;        ///< lobes that mesh in a turn

    // Its voice
    Text Source = "v8";  ///< the cycle library
    Text Donor;          ///< the library that takes over at speed; empty for none
    float DonorFromRpm = 0, DonorFullRpm = 0;
    bool SequenceCycles = false;  ///< whole cycles in the engine's own firing order
    float ResampleShare = 0.45f;  ///< of a higher pitch that comes from reading faster
    float LevelDb = 0;
    float Jitter = 0.02f;  ///< of the firing interval
    float AmpJitterDb = 1;
    std::vector<Formant> Formants;
    float LowShelfDb = 0, HighShelfDb = 0;
    float TurbineDampDb = 0;       ///< what a turbine takes of the middle frequencies
    float Drive = 0;               ///< saturation
    float OffLoadDarkness = 0.5f;  ///< 0..1
    float Width = 0.3f;            ///< between the banks, 0..1

    // What sounds around it
    Text ExhaustKind = "stock";
    float HeaderVariance = 0.085f;  ///< between the runners
    float IntakeLevel = 0.5f, IntakeResonanceHz = 450;
    float MechLevel = 0.4f, DieselKnock = 0;
    Text StarterKind;  ///< the starter clips; empty for the plain ones
    float StarterRate = 1;
    float StarterPitch = 1;  ///< of a starter without clips

    std::int32_t FiringsPerCycle() const { return static_cast<std::int32_t>(Firing.size()); }

private:
    void ReadInduction(const Physics::JsonValue& profile, const Physics::JsonValue& induction);
    void ReadFiring(const Physics::JsonValue& firing);
    EngineFamily Classify() const;
    void ChooseStarter();
    void Design();
    void FinishSlots();
};

}  // namespace Torvane::Audio
