#pragma once

#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "platform/render/Mesh.h"
#include "visuals/engine/EngineViewMode.h"
#include "visuals/engine/model/EngineVisualSpec.h"

namespace Torvane::Platform {
class Camera;
}

namespace Torvane::Visuals {

/// The camera that orbits the engine. Presets and zoom are eased, what a finger moves follows at once. Angles are
/// radians, lengths model units.
class EngineCameraRig {
public:
    static constexpr float MinZoom = 0.18f, MaxZoom = 3.2f, MinElevation = -0.5f, MaxElevation = 1.5697963f;

    struct Angles {
        float Yaw, Elevation;
    };
    static Angles Preset(EngineViewAngle view, EngineArchitecture architecture);

    /// Chooses the slanting preset that suits the engine.
    EngineArchitecture Architecture = EngineArchitecture::Inline;
    /// Vertical, in degrees.
    float FieldOfView = 34;

    float Yaw() const { return _yaw.Now; }
    float Elevation() const { return _elevation.Now; }
    /// Larger is further away.
    float Zoom() const { return _zoom.Now; }
    float Distance() const { return _distance; }
    EngineViewAngle View() const { return _view; }

    void SetView(EngineViewAngle view, bool instant);
    void SetBounds(const Platform::Bounds& bounds, bool instant);
    void Rotate(const glm::vec2& delta);
    void ZoomBy(float factor, bool immediate);
    /// One notch of the wheel is 100.
    void Scroll(float delta);
    /// Moves what is under the finger with it.
    void Pan(const glm::vec2& delta, float viewportHeight);

    bool Settled() const;
    void Update(float seconds);
    void Apply(Platform::Camera& camera, float aspect);

private:
    struct Eased {
        float Now, Target;
    };
    struct Axes {
        glm::vec3 Forward, Right, Up;
    };
    Axes Orientation() const;

    Eased _yaw{0.52f, 0.52f}, _elevation{0.5f, 0.5f}, _zoom{1, 1};
    float _distance = 10;
    EngineViewAngle _view = EngineViewAngle::Iso;
    glm::vec3 _pan{0}, _panTarget{0};
    Platform::Bounds _bounds{glm::vec3(0), glm::vec3(0.5f)}, _boundsTarget = _bounds;
};

}  // namespace Torvane::Visuals
