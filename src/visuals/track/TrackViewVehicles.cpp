#include <algorithm>
#include <cmath>

#include "base/Rounding.h"
#include "visuals/track/TrackVehicleBuilder.h"
#include "visuals/track/TrackView.h"

// The vehicles of a race, their cameras and what they leave behind.
namespace Torvane::Visuals {

namespace {

/// A frame that took longer moves things no further.
constexpr float LongestFrameSeconds = 0.1f;
constexpr float BodyEaseSeconds = 0.12f;
// Widths of the picture for a height of 1: a car fills it, and a car fits beside its middle.
constexpr float CarFillsPicture = 0.34f, CarFitsBeside = 0.86f;

}  // namespace

void TrackView::BuildVehicles() {
    if (!_brake) {
        _brake = TrackCarBuilder::BrakeMesh();
        _glow = std::make_unique<BrakeGlow>();
    }
    const auto build = [this](Platform::Color32 paint, bool ghost) {
        return std::make_unique<TrackRig>(TrackVehicleBuilder::Build(_vehicle, paint, ghost));
    };
    _player = build(Paint, false);
    _opponent = build(OpponentPaint, false);
    _ghost = build(Paint, true);
}

void TrackView::SetVehicle(TrackVehicleKind kind) {
    if (kind == _vehicle) return;
    _vehicle = kind;
    if (!_player) return;
    BuildVehicles();
    _snap = true;
}

void TrackView::SetBrakeGlow(float heat) {
    if (_glow) _glow->SetHeat(heat);
}

void TrackView::SetCar(const TrackCarPose& pose) {
    if (_player) _player->Pose = pose;
}

void TrackView::SetOpponent(const TrackCarPose& pose) {
    if (_opponent) _opponent->Pose = pose;
}

void TrackView::SetGhost(const TrackCarPose& pose) {
    if (!_ghost) return;
    _ghost->Pose = pose;
    if (_ghostShown) return;
    _ghostShown = true;
    _ghost->Place(0, 1);
}

void TrackView::SnapCamera() {
    _snap = true;
    if (_slide) _slide->Clear();
}

void TrackView::AfterUpdates(float seconds) { Advance(std::min(seconds, LongestFrameSeconds)); }

void TrackView::Advance(float seconds) {
    if (!_player || !_shown) return;
    const float ease = _snap ? 1 : 1 - std::exp(-seconds / BodyEaseSeconds);
    _player->Place(seconds, ease);
    if (IsStrip()) _opponent->Place(seconds, ease);
    if (_ghostShown) _ghost->Place(seconds, ease);

    if (CameraMode != _lightingMode) ApplyLighting();
    if (CameraMode == TrackCameraMode::Overview) {
        PlaceOverview();
    } else {
        // Beside the middle of a narrow picture there is less room, or none.
        const float aspect = static_cast<float>(_width) / static_cast<float>(_height);
        const float room = std::clamp((aspect - CarFillsPicture) / (CarFitsBeside - CarFillsPicture), 0.0f, 1.0f);
        const TrackChaseCamera::Wishes wishes{CameraSide * room, CameraBack, CameraLift, LookYaw, LookPitch};
        const auto view = _chase.Follow(_player->Pose, _player->Car, wishes, seconds, _snap);
        _camera->Position = view.Eye;
        _camera->Forward = view.Target - view.Eye;
        _camera->FieldOfView = view.FieldOfView;
    }
    FeedSlideEffects(seconds);
    _lastCarX = _player->Pose.X;
    _snap = false;
}

void TrackView::PlaceOverview() {
    const float distance = 1.32f * _world->Radius;
    _camera->Position = _world->Center + glm::vec3(-0.06f, 0.6f, -0.8f) * distance;
    _camera->Forward = _world->Center + glm::vec3(0, 0, -0.1f) * distance - _camera->Position;
    _camera->FieldOfView = 46;
}

void TrackView::FeedSlideEffects(float seconds) {
    if (!_slide) return;
    const TrackCarPose& pose = _player->Pose;
    // The endless road takes the car back by whole tiles; marks and smoke go with it.
    const float tile = _world->TileM, jump = pose.X - _lastCarX;
    if (tile > 0 && !_snap && std::fabs(jump) > tile / 2)
        _slide->Shift({static_cast<float>(RoundHalfEven(jump / tile)) * tile, 0, 0});

    glm::vec3 left(pose.X, 0, pose.Y), right = left;
    for (const TrackWheel& wheel : _player->Wheels) {
        if (!wheel.Rear) continue;
        const glm::vec3 contact(_player->Root() * glm::vec4(wheel.At.x, 0.03f, wheel.At.z, 1));
        if (wheel.At.x <= 0) left = contact;
        if (wheel.At.x >= 0) right = contact;
    }
    const float course = pose.Heading - pose.Slip;
    const glm::vec3 velocity = glm::vec3(std::cos(course), 0, std::sin(course)) * pose.SpeedMs;
    const glm::vec3 ahead = glm::normalize(_camera->Forward), aside = glm::normalize(glm::cross(_camera->Up, ahead));
    _slide->Advance(seconds, _snap ? 0 : pose.Slide, left, right, velocity, aside, glm::cross(ahead, aside));
}

void TrackView::SubmitVehicles(Platform::Camera& camera) {
    camera.Submit(*_slide->Road, _assets.Transparent, glm::mat4(1));
    if (IsStrip()) _opponent->Submit(camera, _assets.Opaque, _assets.Transparent, *_brake, nullptr);
    _player->Submit(camera, _assets.Opaque, _assets.Transparent, *_brake, _glow.get());
    camera.Submit(*_slide->Smoke, _assets.Transparent, glm::mat4(1));
    if (_ghostShown) _ghost->SubmitGhost(camera, _assets.GhostDepth, _assets.GhostColour);
}

}  // namespace Torvane::Visuals
