#pragma once

#include <cstdint>

namespace Torvane::Runtime {

/// The body that a vehicle has on the road.
enum class TrackVehicleKind : std::int32_t { Car, Bike, Pickup, Truck, Tractor };

}  // namespace Torvane::Runtime
