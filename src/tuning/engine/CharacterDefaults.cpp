#include "tuning/engine/CharacterDefaults.h"

#include <algorithm>
#include <iterator>

#include "physics/values/Js.h"

namespace Torvane::Tuning {

namespace {

constexpr CharacterDefaults Other;
constexpr CharacterDefaults Known[] = {
    {.Name = "v12",
     .FuelOctane = 100,
     .TurboBoostKpa = 72,
     .SuperchargerBoostKpa = 55,
     .SuperchargerDriveRatio = 1.62,
     .Spool = {0.2, 0.58}},
    {.Name = "w16",
     .TurboCount = 4,
     .TurboBoostKpa = 180,
     .SuperchargerBoostKpa = 72,
     .SuperchargerDriveRatio = 1.46,
     .Spool = {0.03, 0.61}},
    {.Name = "rotary", .TurboCount = 2, .TurboBoostKpa = 90},
    {.Name = "inline6", .TurboCount = 2},
    {.Name = "tractor1", .FuelOctane = 90, .FuelHeatingValueMjKg = 42.7},
};

}  // namespace

const CharacterDefaults& CharacterDefaults::Of(const Physics::JsonValue& profile) {
    const Text character = Js::Str(profile["character"]).value_or("");
    const auto found = std::ranges::find(Known, character.View(), &CharacterDefaults::Name);
    return found == std::end(Known) ? Other : *found;
}

}  // namespace Torvane::Tuning
