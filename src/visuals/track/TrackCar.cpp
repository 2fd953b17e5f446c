#include "visuals/track/TrackCar.h"

namespace Torvane::Visuals {

std::vector<TrackWheel> TrackCar::WheelList() const {
    if (!Wheels.empty()) return Wheels;
    std::vector<TrackWheel> wheels;
    for (const bool rear : {false, true}) {
        const float z = rear ? -HalfBase : HalfBase;
        if (Kind == TrackVehicleKind::Bike) {
            wheels.push_back({{0, WheelR, z}, !rear, rear, WheelR});
            continue;
        }
        for (const float x : {-HalfTrackM, HalfTrackM}) wheels.push_back({{x, WheelR, z}, !rear, rear, WheelR});
    }
    return wheels;
}

}  // namespace Torvane::Visuals
