#pragma once

#include <cstdint>
#include <string_view>

#include "base/Text.h"

namespace Torvane::UI {

/// The user's choice.
enum class PerformanceMode : std::uint8_t { Auto, Smooth, Standard, Quality };
/// What pictures and gauges follow.
enum class PerformanceTier : std::uint8_t { Smooth, Standard, Quality };

/// The user's preferences, kept between runs. Read from the settings store at first use.
struct UiSettings {
    static PerformanceMode Mode();
    static void SetMode(PerformanceMode mode);
    /// The touch console of the drive page is folded.
    static bool ConsoleCollapsed();
    static void SetConsoleCollapsed(bool collapsed);
    /// "drive", "engine" or "vehicle"
    static const Text& Workspace();
    static void SetWorkspace(const Text& id);
    /// Frame times are shown.
    static bool PerfOverlay();
    static void SetPerfOverlay(bool on);

    // Factors from 0 to 2
    static float SoundVolume();
    static void SetSoundVolume(float factor);
    static float PopsLevel();
    static void SetPopsLevel(float factor);
    static float InductionLevel();
    static void SetInductionLevel(float factor);
    static float StarterLevel();
    static void SetStarterLevel(float factor);
    /// Heard from inside the car.
    static bool SoundInterior();
    static void SetSoundInterior(bool on);
    /// 0 automatic, 1 headphones or speakers, 2 the speaker of a phone
    static int SoundOutput();
    static void SetSoundOutput(int mode);

    static bool RaceBrakeAssist();
    static void SetRaceBrakeAssist(bool on);
    static const Text& RaceTrack();
    static void SetRaceTrack(const Text& id);
    /// A track was chosen at least once.
    static bool HasRaced();
    /// 0 the factory car, 1 one's own
    static int DragOpponent();
    static void SetDragOpponent(int kind);
    /// "auto" goes by the engine.
    static const Text& RaceBody();
    static void SetRaceBody(const Text& id);
    static bool RaceGhost();
    static void SetRaceGhost(bool on);
    static bool RaceDrift();
    static void SetRaceDrift(bool on);
    /// The user has already looked around on the track, and needs no hint.
    static bool RaceLookKnown();
    static void SetRaceLookKnown(bool known);

    /// The chosen tier, or under Auto the device's, one lower while frames take too long.
    static PerformanceTier Tier();
    static PerformanceTier DetectedTier();
    static Text TierLabel(PerformanceTier tier);
    /// Called with every frame and the seconds since the last one.
    static void SampleFrame(float seconds);
    /// Seconds between two texts of a gauge.
    static float GaugeTextInterval(bool large);
    /// The number of an Apple A chip in the name of a graphics device; 0 when there is none.
    static int AppleChip(std::string_view graphicsDevice);
};

}  // namespace Torvane::UI
