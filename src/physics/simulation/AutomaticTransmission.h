#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

#include "physics/values/JsMath.h"
#include "physics/values/JsonValue.h"

namespace Torvane::Physics {

/// Who chooses the gear.
enum class GearboxMode : std::uint8_t { Automatic, Manual };

/// Settings and memory of the automatic gearbox.
struct AutomaticTransmissionState {
    GearboxMode ModeKind = GearboxMode::Automatic;
    Text Mode = "auto";                              ///< the same as a text; every other one is manual
    std::optional<double> UpshiftRpm;                ///< set by the user, rpm
    std::optional<double> DownshiftRpm;              ///< set by the user, rpm
    double ShiftDurationMs = 110;                    ///< ms
    double LaunchRpm = 2400;                         ///< rpm
    double LastShiftAt = -JsMath::Infinity;          ///< by hand or automatically, ms
    std::vector<std::pair<Text, JsonValue>> Extras;  ///< every other member of the settings

    /// Takes over the members of a settings object.
    void Spread(const JsonValue& patch);
    JsonValue ToJson() const;
};

struct ShiftPoints {
    double UpshiftRpm;    ///< rpm
    double DownshiftRpm;  ///< rpm
};

/// While armed, the throttle is held open for a start from the brake.
struct LaunchControlState {
    bool Armed = false;
    double LaunchRpm = 2600;  ///< rpm

    JsonValue ToJson() const;
    static LaunchControlState FromJson(const JsonValue& v);
    template <class Self, class Visitor>
    static void Members(Self& self, Visitor& member);
};

}  // namespace Torvane::Physics
