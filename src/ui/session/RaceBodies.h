#pragma once

#include <array>
#include <string_view>

#include "base/Text.h"
#include "runtime/TrackVehicleKind.h"

namespace Torvane::Tuning {
class TuningModel;
}

namespace Torvane::UI {

using Runtime::TrackVehicleKind;

/// The bodies that a vehicle can have on the road: the user's choice, or else the one that suits the engine.
namespace RaceBodies {

/// What the user can choose, in the order of display; "auto" leaves it to the engine.
extern const std::array<Text, 6> Ids;

Text Label(std::string_view id);
Text Label(TrackVehicleKind kind);
/// The chosen body, or `automatic` where the user chose none.
TrackVehicleKind Kind(std::string_view id, TrackVehicleKind automatic);
TrackVehicleKind ForEngine(const Tuning::TuningModel& model, std::string_view engineId);

}  // namespace RaceBodies

}  // namespace Torvane::UI
