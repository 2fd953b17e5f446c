#include "visuals/track/TrackRig.h"

#include <algorithm>
#include <cmath>
#include <glm/ext/matrix_transform.hpp>

#include "physics/simulation/VehicleModel.h"
#include "visuals/kit/Vectors.h"

namespace Torvane::Visuals {

namespace {

constexpr float Gravity = Physics::Gravity;
const glm::vec3 Right(1, 0, 0), Ahead(0, 0, 1);

}  // namespace

TrackRig::TrackRig(TrackCar car)
    : Car(std::move(car)), Wheels(Car.WheelList()), _pivot(Wheels.size()), _spin(Wheels.size()), _turn(Wheels.size()) {
    Place(0, 1);
}

void TrackRig::Place(float seconds, float ease) {
    const float c = std::cos(Pose.Heading), s = std::sin(Pose.Heading);
    _root = {{s, 0, -c, 0}, {0, 1, 0, 0}, {c, 0, s, 0}, {Pose.X, 0, Pose.Y, 1}};

    const auto follow = [ease](float& angle, float target, float low, float high) {
        angle += (std::clamp(target, low, high) - angle) * ease;
    };
    glm::mat4 wheels = _root;
    if (Car.Kind == TrackVehicleKind::Bike) {
        follow(_pitch, Pose.LongAccel * -0.12f, -1.4f, 1.6f);
        follow(_roll, glm::degrees(std::atan(Pose.LatAccel / Gravity)), -52, 52);
        // The wheels lean too.
        wheels = glm::rotate(_root, glm::radians(_roll), Ahead);
        _body = glm::rotate(wheels, glm::radians(_pitch), Right);
    } else {
        follow(_pitch, Pose.LongAccel * -0.22f, -1.6f, 2.6f);
        follow(_roll, Pose.LatAccel * -0.28f, -3.2f, 3.2f);
        _body = glm::rotate(glm::rotate(_root, glm::radians(_pitch), Right), glm::radians(_roll), Ahead);
    }

    for (std::size_t i = 0; i < Wheels.size(); ++i) {
        const TrackWheel& wheel = Wheels[i];
        const float surface = Pose.SpeedMs + (wheel.Rear ? Pose.RearSpinMs : 0);
        const float turn = _turn[i] + glm::degrees(surface / wheel.Radius * seconds);
        _turn[i] = std::clamp(turn - std::floor(turn / 360) * 360, 0.0f, 360.0f);
        _pivot[i] = glm::translate(wheels, wheel.At);
        if (wheel.Steers) _pivot[i] = glm::rotate(_pivot[i], -Pose.Steer, Up);
        _spin[i] = glm::rotate(_pivot[i], glm::radians(_turn[i]), Right);
    }
}

glm::vec3 TrackRig::BrakeScale(const TrackWheel& wheel) const {
    const glm::vec3 size = Car.MeshOf(wheel).Bounds.Extents;
    const float share = (wheel.Rear && Car.RimShareRear > 0 ? Car.RimShareRear : Car.RimShare) / TrackCar::DefaultRimShare;
    return {size.x, size.y * share, size.y * share};
}

void TrackRig::Submit(Platform::Camera& camera, const Platform::Material& opaque, const Platform::Material& transparent,
                      Platform::Mesh& brake, BrakeGlow* glow) const {
    const bool glows = glow && glow->Level() > 0;
    camera.Submit(*Car.Shadow, transparent, _root);
    camera.Submit(*Car.Body, opaque, _body);
    camera.Submit(Pose.Braking ? *Car.LampsBrake : *Car.LampsOff, opaque, _body);
    if (Pose.Reversing) camera.Submit(*Car.LampsReverse, opaque, _body);
    for (std::size_t i = 0; i < Wheels.size(); ++i) {
        const TrackWheel& wheel = Wheels[i];
        const glm::mat4 disc = glm::scale(_pivot[i], BrakeScale(wheel));
        camera.Submit(Car.MeshOf(wheel), opaque, _spin[i]);
        camera.Submit(brake, opaque, disc);
        if (!glows) continue;
        // Outside the wheel, where it is seen; under a motorcycle's.
        const float aside = wheel.At.x > 0.01f ? 0.25f : wheel.At.x < -0.01f ? -0.25f : 0;
        const glm::mat4 ground = glm::translate(_root, {wheel.At.x + aside, 0.035f, wheel.At.z});
        camera.Submit(*glow->Spill, transparent, glm::scale(ground, {2.2f * wheel.Radius, 1, 2.6f * wheel.Radius}));
        camera.Submit(*glow->Rings, transparent, disc);
    }
}

void TrackRig::SubmitGhost(Platform::Camera& camera, const Platform::Material& depth, const Platform::Material& colour) const {
    for (const Platform::Material* pass : {&depth, &colour}) {
        camera.Submit(*Car.Body, *pass, _body);
        for (std::size_t i = 0; i < Wheels.size(); ++i) camera.Submit(Car.MeshOf(Wheels[i]), *pass, _spin[i]);
    }
}

}  // namespace Torvane::Visuals
