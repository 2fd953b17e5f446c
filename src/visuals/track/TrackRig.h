#pragma once

#include <glm/mat4x4.hpp>
#include <vector>

#include "platform/render/Camera.h"
#include "visuals/track/BrakeGlow.h"
#include "visuals/track/TrackCar.h"
#include "visuals/track/TrackCarPose.h"

namespace Torvane::Visuals {

/// A vehicle on the road: stands at its pose, sways on its springs, leans if it is a motorcycle, and turns its wheels.
class TrackRig {
public:
    explicit TrackRig(TrackCar car);

    const TrackCar Car;
    const std::vector<TrackWheel> Wheels;
    TrackCarPose Pose;

    /// Follows the pose. Body angles cover this share of the way to where they should be.
    void Place(float seconds, float ease);
    /// The way from the vehicle's frame to the world, upright.
    const glm::mat4& Root() const { return _root; }
    /// How the body pitches and rolls, in degrees; a motorcycle leans instead of rolling.
    float Pitch() const { return _pitch; }
    float Roll() const { return _roll; }
    /// How far a wheel has turned, in degrees from 0 to 360.
    float WheelTurn(std::size_t wheel) const { return _turn[wheel]; }

    /// Draws the vehicle with the shadow under it, its lamps, and its brakes; hot ones glow.
    void Submit(Platform::Camera& camera, const Platform::Material& opaque, const Platform::Material& transparent,
                Platform::Mesh& brake, BrakeGlow* glow) const;
    /// Draws only body and wheels: first their depth, then the colours of what lies nearest.
    void SubmitGhost(Platform::Camera& camera, const Platform::Material& depth, const Platform::Material& colour) const;

private:
    /// Brake discs are built for a wheel of radius and half width 1.
    glm::vec3 BrakeScale(const TrackWheel& wheel) const;

    glm::mat4 _root{1}, _body{1};
    /// The place of each wheel: steered only, and steered and turned.
    std::vector<glm::mat4> _pivot, _spin;
    std::vector<float> _turn;
    float _pitch = 0, _roll = 0;
};

}  // namespace Torvane::Visuals
