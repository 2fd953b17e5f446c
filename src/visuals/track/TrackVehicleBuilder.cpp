#include "visuals/track/TrackVehicleBuilder.h"

namespace Torvane::Visuals::TrackVehicleBuilder {

TrackCar Build(TrackVehicleKind kind, Platform::Color32 paint, bool ghost) {
    switch (kind) {
        case TrackVehicleKind::Bike: return TrackBikeBuilder::Build(paint, ghost);
        case TrackVehicleKind::Pickup: return TrackTruckBuilder::BuildPickup(paint, ghost);
        case TrackVehicleKind::Truck: return TrackTruckBuilder::BuildTruck(paint, ghost);
        case TrackVehicleKind::Tractor: return TrackTruckBuilder::BuildTractor(paint, ghost);
        default: return TrackCarBuilder::Build(paint, ghost);
    }
}

}  // namespace Torvane::Visuals::TrackVehicleBuilder
