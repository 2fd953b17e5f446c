#include "tuning/model/VehicleFigures.h"

#include "physics/values/Js.h"
#include "tuning/model/UncorrectedVehicles.h"

namespace Torvane::Tuning {

JsonValue DifferingFigures(const JsonValue& vehicle, const JsonValue& factory) {
    const JsonValue keys = Js::Arr();
    for (const std::string_view key : VehicleFigures)
        if (Js::Stringify(vehicle[key]) != Js::Stringify(factory[key])) keys.Add(Text(key));
    return keys;
}

JsonValue EditedFigures(const JsonValue& tune, std::string_view engine, const JsonValue& factory) {
    if (const JsonValue told = tune["vehicleEditsByEngine"]; told.IsObject()) {
        const JsonValue keys = told[engine];
        return keys.IsArray() ? keys : Js::Arr();
    }
    const JsonValue uncorrected = UncorrectedVehicle(engine);
    return DifferingFigures(tune["vehicleTuningByEngine"][engine], uncorrected ? uncorrected : factory);
}

}  // namespace Torvane::Tuning
