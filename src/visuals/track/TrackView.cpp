#include "visuals/track/TrackView.h"

#include <algorithm>
#include <cmath>
#include <glm/ext/matrix_transform.hpp>
#include <utility>

#include "platform/system/Log.h"
#include "visuals/track/TrackLighting.h"
#include "visuals/track/TrackPalette.h"
#include "visuals/track/TrackWorldBuilder.h"

namespace Torvane::Visuals {

namespace {

constexpr float TileSightM = 1500;

}  // namespace

void TrackView::Initialize() {
    if (_camera) return;
    _assets = TrackVisualAssets::Load();
    if (!_assets.IsComplete()) {
        Platform::Log::Error("TrackView: TrackVisualAssets missing.");
        SetEnabled(false);
        return;
    }
    _camera = std::make_unique<Platform::Camera>("TrackViewCamera", -60);
    const auto [r, g, b, a] = TrackPalette::Horizon;
    _camera->Background = Platform::Color::Hex(static_cast<std::uint32_t>(r << 16 | g << 8 | b));
    _camera->Near = 0.3f;
    _camera->Far = 9000;
    _camera->Enabled = false;
    _camera->Layer = TrackLayer;
    _camera->BeginRendering.Add([this](Platform::Camera& camera) { Submit(camera); });
    ApplyQuality();
    BuildVehicles();
    _slide = std::make_unique<TrackSlideEffects>();
}

void TrackView::Destroyed() {
    _camera.reset();
    _target.reset();
    _world.reset();
    _slide.reset();
    _player.reset();
    _opponent.reset();
    _ghost.reset();
    _glow.reset();
    _brake.reset();
}

void TrackView::SetQuality(EngineVisualQuality tier) {
    _quality = EngineQualitySettings::For(tier);
    ApplyQuality();
}

void TrackView::ApplyQuality() {
    if (!_camera) return;
    _camera->Post.SmoothEdges = _quality.Msaa < 2;
    SetViewportSize(_width, _height);
}

void TrackView::SetViewportSize(int width, int height) {
    _width = std::max(width, 16);
    _height = std::max(height, 16);
    if (!_camera) return;
    const int targetWidth = _quality.Rendered(_width), targetHeight = _quality.Rendered(_height);
    if (_target && _target->Width == targetWidth && _target->Height == targetHeight && _target->Samples == _quality.Msaa) return;
    const auto old =
        std::exchange(_target, std::make_unique<Platform::RenderTexture>("TrackViewTarget", targetWidth, targetHeight,
                                                                         _quality.Msaa, _camera->Background));
    _camera->Target = _target.get();
    TargetTextureChanged(_target->Texture());
}

void TrackView::Show(const Runtime::TrackLayout* layout) {
    if (layout) ShowWorld(layout);
}

void TrackView::ShowWorld(const Runtime::TrackLayout* layout) {
    Initialize();
    if (!_camera) return;
    if (!_world || _world->Layout != layout) {
        // Two worlds at once would take twice the memory.
        _world.reset();
        _world = layout ? TrackWorldBuilder::Build(*layout) : TrackWorldBuilder::BuildStrip();
        _litAmbers = 0;
        _litGreen = false;
    }
    _ghostShown = false;
    ApplyLighting();
    if (!_target) SetViewportSize(_width, _height);
    _slide->Clear();
    _shown = true;
    _camera->Enabled = true;
    _snap = true;
}

void TrackView::Hide() {
    if (!_camera) return;
    _camera->Enabled = false;
    _shown = _ghostShown = false;
    if (!_target) return;
    const auto old = std::exchange(_target, nullptr);
    _camera->Target = nullptr;
    TargetTextureChanged(0);
}

void TrackView::ApplyLighting() {
    _lightingMode = CameraMode;
    TrackLighting::Apply(CameraMode == TrackCameraMode::Overview ? 0.3f : 1);
}

void TrackView::SetStartLights(int ambers, bool green) {
    _litAmbers = ambers;
    _litGreen = green;
}

void TrackView::Submit(Platform::Camera& camera) {
    if (camera.Layer != TrackLayer) return;
    // The nearest things first: what they cover needs no colours.
    SubmitVehicles(camera);
    SubmitWorld(camera);
}

void TrackView::SubmitWorld(Platform::Camera& camera) {
    if (!_world) return;
    const glm::mat4 here(1), sky = glm::translate(here, {camera.Position.x, 0, camera.Position.z});
    const auto submit = [&](const TrackWorld::Meshes& meshes, const glm::mat4& matrix) {
        for (const auto& mesh : meshes) camera.Submit(*mesh, _assets.Opaque, matrix);
    };
    // One tile behind the player's and two ahead, without what is too far to be made out in the haze.
    if (_world->TileM > 0)
        for (int k = -1; k <= 2; ++k) {
            const float x = _world->TileM * static_cast<float>(k);
            const glm::mat4 tile = glm::translate(here, {x, 0, 0});
            for (const auto& mesh : _world->Tiles)
                if (std::fabs(x + mesh->Bounds.Center.x - camera.Position.x) - mesh->Bounds.Extents.x < TileSightM)
                    camera.Submit(*mesh, _assets.Opaque, tile);
            camera.Submit(*_world->TileDecals, _assets.Decal, tile);
        }
    submit(_world->Opaque, here);
    submit(_world->Far, sky);
    camera.Submit(*_world->Decals, _assets.Decal, here);
    camera.Submit(*_world->Sky, _assets.Sky, sky);
    const int lamps = static_cast<int>(_world->StartLamps.size());
    for (int i = 0; i < lamps; ++i)
        if (i < lamps - 1 ? i < _litAmbers : _litGreen)
            camera.Submit(*_world->StartLamps[static_cast<std::size_t>(i)], _assets.Decal, here);
}

}  // namespace Torvane::Visuals
