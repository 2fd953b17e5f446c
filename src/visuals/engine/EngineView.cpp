#include "visuals/engine/EngineView.h"

#include <algorithm>
#include <chrono>

#include "platform/render/Graphics.h"
#include "platform/system/Log.h"
#include "runtime/platform/TorvaneRunner.h"
#include "visuals/engine/model/EngineModelBuilder.h"

namespace Torvane::Visuals {

using Clock = std::chrono::steady_clock;

namespace {

float MillisecondsSince(Clock::time_point start) {
    return std::chrono::duration<float, std::milli>(Clock::now() - start).count();
}

}  // namespace

void EngineView::Initialize() {
    if (_renderer) return;
    const EngineVisualAssets assets = LoadAssets();
    if (!assets.IsComplete()) {
        Platform::Log::Error("EngineView: shaders are missing");
        SetEnabled(false);
        return;
    }
    _renderer = std::make_unique<EngineRenderer>(assets);
    _camera = std::make_unique<Platform::Camera>("EngineViewCamera", -50);
    _camera->Background = Background;
    _camera->Enabled = IsEnabled();
    _camera->BeginRendering.Add([this](Platform::Camera& camera) {
        if (!_spec) return;
        const auto start = Clock::now();
        _renderer->Draw(camera);
        _stats.Submissions = _renderer->LastDrawCalls();
        _stats.UpdateMs = _poseMs + MillisecondsSince(start);
    });
    _rig.SetView(EngineViewAngle::Iso, true);
    ApplyQuality();
    if (Runner && Runner->Model()) RefreshModel();
}

void EngineView::EnabledChanged(bool enabled) {
    if (_camera) _camera->Enabled = enabled;
    _stillSeconds = 0;
}

void EngineView::Destroyed() {
    _camera.reset();
    _renderer.reset();
    _target.reset();
}

void EngineView::RefreshModel() {
    if (Runner && Runner->Model()) SetConfiguration(Runner->Model()->Configuration());
}

void EngineView::SetConfiguration(const Physics::JsonValue& config) {
    if (config) SetSpec(EngineVisualSpec::FromConfig(config));
}

void EngineView::SetSpec(EngineVisualSpec next, bool force) {
    Initialize();
    if (!_renderer || (!force && _renderer->Model() && _spec->ModelKey == next.ModelKey) || _faulty.contains(next.ModelKey))
        return;
    std::unique_ptr<EngineModel> model;
    try {
        model = EngineModelBuilder::Build(next, _quality.MeshDetail);
    } catch (const std::exception& fault) {
        // The engine before stays on show.
        Platform::Log::Error("EngineView: no model for " + next.EngineId.Str() + ": " + fault.what());
        _faulty.insert(next.ModelKey);
        return;
    }
    _stats.BuildMs = model->BuildMilliseconds;
    _stats.Vertices = model->VertexCount;
    _stats.Triangles = model->TriangleCount;
    _stats.DisplayedCylinders = next.CylinderCount();
    _stats.SampledCylinders = next.Layout.SampledCylinders;
    _spec = std::move(next);
    _renderer->SetModel(std::move(model));
    _changed = true;
    _pose.Bind(*_spec);
    _rig.Architecture = _spec->Architecture;
    if (_rig.View() == EngineViewAngle::Iso) _rig.SetView(EngineViewAngle::Iso, true);
    UpdateFraming(true);
    ModelChanged();
}

void EngineView::SetViewportSize(int width, int height) {
    _width = std::max(width, 16);
    _height = std::max(height, 16);
    if (!_camera) return;
    const int targetWidth = _quality.Rendered(_width), targetHeight = _quality.Rendered(_height);
    if (_target && _target->Width == targetWidth && _target->Height == targetHeight && _target->Samples == _quality.Msaa) return;
    const auto old = std::exchange(_target, std::make_unique<Platform::RenderTexture>("EngineViewTarget", targetWidth,
                                                                                      targetHeight, _quality.Msaa, Background));
    _camera->Target = _target.get();
    _changed = true;
    TargetTextureChanged(_target->Texture());
}

void EngineView::SetQuality(EngineVisualQuality tier) {
    _quality = EngineQualitySettings::For(tier);
    ApplyQuality();
    if (_spec) SetSpec(EngineVisualSpec(*_spec), true);
}

EngineVisualAssets EngineView::LoadAssets() const { return EngineVisualAssets::Load(_quality.SurfaceDetail || _quality.Shadows); }

void EngineView::ApplyQuality() {
    if (!_renderer) return;
    if (const EngineVisualAssets assets = LoadAssets(); assets.IsComplete()) _renderer->SetAssets(assets);
    _changed = true;
    _renderer->MaxFlames = _quality.Flames;
    _renderer->SurfaceDetail = _quality.SurfaceDetail;
    _renderer->Shadows = _quality.Shadows;
    _camera->Hdr = _quality.Hdr;
    _camera->Post = {.Bloom = _quality.PostProcessing,
                     .BloomTint = {1, 0.93f, 0.86f},
                     .Vignette = _quality.PostProcessing ? 0.52f : 0,
                     .SmoothEdges = _quality.Msaa < 2};
    UpdateFraming(true);
    SetViewportSize(_width, _height);
}

void EngineView::SetMode(EngineViewMode mode, bool instant) {
    if (!_renderer) return;
    _renderer->SetMode(mode, instant);
    _changed = true;
    UpdateFraming(instant);
}

void EngineView::UpdateFraming(bool instant) {
    const EngineModel* model = Model();
    if (!model) return;
    FrameFrom(_rig.RoughPosition(model->Bounds), instant);
    const bool apart = Mode() == EngineViewMode::Exploded;
    const Platform::Bounds& bounds = apart ? model->ExplodedBounds : model->Bounds;
    // Wide enough for the shadow on the floor.
    _camera->Shadows = {.On = _quality.Shadows,
                        .Direction = _renderer->KeyDirection,
                        .Center = bounds.Center,
                        .HalfWidth = glm::length(bounds.Extents) * (apart ? 1.1f : 1.25f),
                        .Texels = _quality.ShadowResolution};
}

void EngineView::FrameFrom(const glm::vec3& cameraPosition, bool instant) {
    const bool apart = Mode() == EngineViewMode::Exploded;
    _rig.Frame(_renderer->Outline(cameraPosition), apart ? Model()->ExplodedBounds : Model()->Bounds, instant);
    _framedSides = _renderer->CutSides();
}

void EngineView::SetSlowMotion(bool on) {
    if (Runner && Runner->Bridge()) Runner->Bridge()->SetSlowMotion(on);
}

float EngineView::Aspect() const { return static_cast<float>(_width) / static_cast<float>(_height); }

void EngineView::FollowTune(const Runtime::SimFrame& frame) {
    // After a change of engine the tune leads and the simulation follows a moment later, or the other way round.
    std::pair now(frame.EngineType, Runner->Model()->State.EngineType);
    if (now == _readFor) return;
    _readFor = std::move(now);
    RefreshModel();
}

void EngineView::RestWhenStill(float seconds) {
    // Hot pipes go on fading for a while.
    constexpr float FadingSeconds = 3;
    const Seen now{_camera->Position, _camera->Forward, _pose.CrankDegrees, _pose.DamageFailed};
    const bool moved = std::exchange(_seen, now) != now, changed = std::exchange(_changed, false);
    const bool moves = _pose.Turning || _renderer->Animating() || !_rig.Settled() || moved || changed;
    _stillSeconds = moves ? 0 : _stillSeconds + seconds;
    _camera->Enabled = IsEnabled() && _stillSeconds < FadingSeconds;
}

void EngineView::Pose(float seconds) {
    if (!_renderer) return;
    const auto start = Clock::now();
    const Runtime::SimFrame* frame = Runner ? Runner->Frame() : nullptr;
    const bool moves = frame && frame->HasState;
    if (moves) FollowTune(*frame);
    if (!_spec) return;
    if (moves)
        _pose.Read(*frame, *_spec, Runner->Bridge()->Host.Clock().NowMs() - frame->PublishedAtMs);
    else
        _pose.Idle(_pose.CrankDegrees);
    _rig.Update(seconds);
    _rig.Apply(*_camera, Aspect());
    _renderer->Update(_pose, seconds, _camera->Position);
    // Another half was cut away.
    if (_renderer->CutSides() != _framedSides) FrameFrom(_camera->Position, false);
    RestWhenStill(seconds);
    _poseMs = MillisecondsSince(start);
}

void EngineView::SettleTransitions() {
    if (!_renderer) return;
    _rig.Apply(*_camera, Aspect());
    for (int i = 0; i < 400 && !_rig.Settled(); ++i) _rig.Update(0.05f);
    _rig.Apply(*_camera, Aspect());
    _renderer->Settle(_camera->Position);
}

}  // namespace Torvane::Visuals
