#pragma once

#include <array>
#include <glm/vec3.hpp>
#include <memory>

#include "platform/render/Mesh.h"

namespace Torvane::Visuals {

/// Tyre smoke and skid marks of one vehicle, in world metres. The oldest make room for new ones; nothing is allocated
/// after construction.
class TrackSlideEffects {
public:
    static constexpr int Puffs = 112, Marks = 320;

    TrackSlideEffects();

    // Blank meshes for so many of each
    static std::unique_ptr<Platform::Mesh> Fans(Text name, int count);
    static std::unique_ptr<Platform::Mesh> Quads(Text name, int count, float unlit);

    /// Soft discs that face the camera, and quads on the road.
    const std::unique_ptr<Platform::Mesh> Smoke, Road;

    /// Once a frame, with where the sliding wheels touch the road, and how the camera stands.
    void Advance(float seconds, float slide, const glm::vec3& left, const glm::vec3& right, const glm::vec3& carVelocity,
                 const glm::vec3& eyeRight, const glm::vec3& eyeUp);
    /// Takes smoke and marks along when the world moves under the vehicle.
    void Shift(const glm::vec3& by);
    void Clear();

private:
    struct Puff {
        glm::vec3 At, Drift;
        float Age, Strength;
    };
    struct WheelTrail {
        /// The place where the mark ends, and where smoke was laid last.
        glm::vec3 LastMark{0}, LastSmoke{0};
        bool Marking = false;
        /// Part of a puff still owed.
        float Due = 0;
    };

    void LaySmoke(WheelTrail& trail, const glm::vec3& at, float seconds, float slide, const glm::vec3& drift);
    void LayMark(WheelTrail& trail, const glm::vec3& at, float slide);
    void MoveSmoke(float seconds, const glm::vec3& eyeRight, const glm::vec3& eyeUp);

    std::array<Puff, Puffs> _puffs;
    std::array<WheelTrail, 2> _trails;
    int _nextPuff = 0, _nextMark = 0;
    bool _smoking = false;
};

}  // namespace Torvane::Visuals
