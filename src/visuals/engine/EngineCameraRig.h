#pragma once

#include <array>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "platform/render/Mesh.h"
#include "visuals/engine/EngineOutline.h"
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
    static constexpr float YawPerPixel = 0.0079f, PitchPerPixel = 0.0075f;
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
    const glm::vec3& PanOffset() const { return _pan; }

    void SetView(EngineViewAngle view, bool instant);
    void Reset(bool instant) { SetView(EngineViewAngle::Iso, instant); }
    /// The view is made for a box, and one may pan as far as it goes.
    void SetBounds(const Platform::Bounds& bounds, bool instant);
    /// The view is made for what is in the box.
    void Frame(EngineOutline outline, bool instant);
    /// Roughly, for what has to be known before the next picture; only the direction is certain.
    glm::vec3 CameraPosition() const;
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
    /// What the camera looks at, and from how far, to have all of the outline in the picture and in its middle.
    struct Fit {
        glm::vec3 Target{0};
        float Distance = 10;
    };
    Fit FitOutline(const Axes& axes, const glm::vec2& slopes) const;

    Eased _yaw{0.52f, 0.52f}, _elevation{0.5f, 0.5f}, _zoom{1, 1};
    float _distance = 10;
    EngineViewAngle _view = EngineViewAngle::Iso;
    glm::vec3 _pan{0}, _panTarget{0};
    Platform::Bounds _bounds{glm::vec3(0), glm::vec3(0.5f)};
    EngineOutline _outline;
    Fit _fit, _shown;
    /// The directions and the shape of the picture that the fit is for.
    std::array<glm::vec3, 3> _fittedFor{};
    /// The way from the outline's fit to what is shown, after a change of outline.
    Fit _lag{glm::vec3(0), 0};
    bool _outlineChanged = false;
};

}  // namespace Torvane::Visuals
