#include "ui/session/RaceBodies.h"

#include <algorithm>

#include "physics/values/Js.h"
#include "ui/kit/TuningText.h"

namespace Torvane::UI::RaceBodies {

namespace {

struct Body {
    TrackVehicleKind Kind;
    Text Id, Label;
    /// Engines that always drive such a vehicle.
    std::array<std::string_view, 7> Engines;
};

constexpr std::array Bodies = {
    Body{TrackVehicleKind::Car, "car", "跑车"},
    Body{TrackVehicleKind::Pickup,
         "pickup",
         "皮卡",
         {"cummins67", "duramax66", "catalog-toyota-hilux-2gd-2021", "catalog-toyota-hilux-1gd-at-2021",
          "catalog-toyota-hilux-1gd-mt-2021", "catalog-cummins-pickup-2025", "catalog-cummins-chassis-cab-2025"}},
    Body{TrackVehicleKind::Truck, "truck", "卡车"},
    Body{TrackVehicleKind::Tractor, "tractor", "拖拉机", {"tractor1"}},
    Body{TrackVehicleKind::Bike, "bike", "摩托车"},
};

/// The first body that the condition holds for; null when there is none.
template <class Condition>
const Body* Find(Condition condition) {
    const auto found = std::ranges::find_if(Bodies, condition);
    return found == Bodies.end() ? nullptr : &*found;
}

const Body* ById(std::string_view id) {
    return Find([&](const Body& body) { return body.Id == id; });
}

}  // namespace

constinit const std::array<Text, 6> Ids = {"auto", Bodies[0].Id, Bodies[1].Id, Bodies[2].Id, Bodies[3].Id, Bodies[4].Id};

Text Label(std::string_view id) {
    const Body* body = ById(id);
    return body ? body->Label : Text("自动");
}

Text Label(TrackVehicleKind kind) {
    const Body* body = Find([&](const Body& candidate) { return candidate.Kind == kind; });
    return body ? body->Label : Bodies[0].Label;
}

TrackVehicleKind Kind(std::string_view id, TrackVehicleKind automatic) {
    const Body* body = ById(id);
    return body ? body->Kind : automatic;
}

TrackVehicleKind ForEngine(const Tuning::TuningModel& model, std::string_view engineId) {
    if (engineId.empty()) return TrackVehicleKind::Car;
    if (TuningText::IsMotorcycle(model, engineId)) return TrackVehicleKind::Bike;
    if (const Body* body = Find([&](const Body& b) { return std::ranges::find(b.Engines, engineId) != b.Engines.end(); }))
        return body->Kind;
    // The records name these vehicles as the bodies are named.
    return Kind(Physics::J::S(TuningText::RecordOf(model, engineId), "vehicle_class").value_or(Text()), TrackVehicleKind::Car);
}

}  // namespace Torvane::UI::RaceBodies
