#pragma once

#include <glm/vec3.hpp>

#include "visuals/track/TrackCar.h"
#include "visuals/track/TrackCarPose.h"

namespace Torvane::Visuals {

/// Trails the player's vehicle: it stands behind where the vehicle headed a moment ago and looks at where it goes now.
class TrackChaseCamera {
public:
    struct Wishes {
        /// How far the camera is from where the vehicle asks for it, in metres.
        float Side = 0, Back = 0, Lift = 0;
        /// How far the camera went around the vehicle, in radians.
        float LookYaw = 0, LookPitch = 0;
    };

    struct View {
        glm::vec3 Eye, Target;
        /// The vertical angle of view, degrees.
        float FieldOfView;
    };
    /// Snapping takes it there at once.
    View Follow(const TrackCarPose& pose, const TrackCar& car, const Wishes& wishes, float seconds, bool snap);

private:
    float _heading = 0;
};

}  // namespace Torvane::Visuals
