#include <algorithm>
#include <cmath>
#include <glm/trigonometric.hpp>

#include "Page.h"
#include "runtime/TrackLayout.h"
#include "visuals/track/TrackLighting.h"
#include "visuals/track/TrackRig.h"
#include "visuals/track/TrackVehicleBuilder.h"
#include "visuals/track/TrackVisualAssets.h"
#include "visuals/track/TrackWorldBuilder.h"

namespace Torvane {

namespace {

using namespace Visuals;

/// Vehicles in a row on the main straight, seen from beside it.
class Bodies : public Platform::Component {
public:
    explicit Bodies(std::vector<TrackVehicleKind> kinds) : Component("Bodies"), _kinds(std::move(kinds)) {}

    float Glow = 0, LeanDegrees = 0, SteerDegrees = 0;

    /// Draws them with their noses to the left, turned this far towards whoever looks.
    std::uint32_t Draw(float turnDegrees, int width, int height) {
        const float aspect = static_cast<float>(width) / static_cast<float>(height);
        const glm::vec3 half = _rigs[0]->Car.Body->Bounds.Extents;
        const float metresHigh = _rigs.size() > 1 ? 6.6f : std::max(3.2f * half.y, 2.6f * half.z / aspect);
        Platform::RenderTexture& target =
            *_targets.emplace_back(std::make_unique<Platform::RenderTexture>("Bodies", width, height, 4, Platform::Color{}));
        _camera->Target = &target;
        _camera->FieldOfView = glm::degrees(2 * std::atan(metresHigh / 2 / DistanceM));
        // With the sun behind it
        _camera->Position = {MiddleX, 2.8f, RowZ + DistanceM};
        _camera->Forward = glm::vec3(MiddleX, metresHigh * 0.36f, RowZ) - _camera->Position;

        // Shares of the width that suit their lengths
        static constexpr float places[] = {-0.395f, -0.235f, -0.075f, 0.165f, 0.4f};
        for (std::size_t i = 0; i < _rigs.size(); ++i) {
            TrackRig& rig = *_rigs[i];
            const float aside = _rigs.size() > 1 ? places[i] * metresHigh * aspect : 0;
            // All show the same side, wherever they stand in the picture.
            rig.Pose = {.X = MiddleX - aside,
                        .Y = RowZ,
                        .Heading = glm::radians(turnDegrees) - std::atan(aside / DistanceM),
                        .Steer = glm::radians(SteerDegrees),
                        .LatAccel = rig.Car.Kind == TrackVehicleKind::Bike ? 9.81f * std::tan(glm::radians(LeanDegrees)) : 0,
                        .Braking = Glow > 0};
            rig.Place(0, 1);
        }
        _glow->SetHeat(Glow);
        _camera->Render();
        return target.Texture();
    }

protected:
    void Created() override {
        _assets = TrackVisualAssets::Load();
        _world = TrackWorldBuilder::Build(Runtime::TrackLayout::ById("mixed"));
        _brake = TrackCarBuilder::BrakeMesh();
        _glow = std::make_unique<BrakeGlow>();
        for (const TrackVehicleKind kind : _kinds)
            _rigs.push_back(std::make_unique<TrackRig>(TrackVehicleBuilder::Build(kind, {255, 138, 31, 255}, false)));
        _camera = std::make_unique<Platform::Camera>("Bodies");
        _camera->Enabled = false;
        _camera->Near = 1;
        _camera->Far = 9000;
        _camera->BeginRendering.Add([this](Platform::Camera& camera) {
            TrackLighting::Apply(1);
            const glm::mat4 here(1);
            camera.Submit(*_world->Sky, _assets.Sky, here);
            for (const auto* meshes : {&_world->Far, &_world->Opaque})
                for (const auto& mesh : *meshes) camera.Submit(*mesh, _assets.Opaque, here);
            camera.Submit(*_world->Decals, _assets.Decal, here);
            for (const auto& rig : _rigs) rig->Submit(camera, _assets.Opaque, _assets.Transparent, *_brake, _glow.get());
        });
    }
    void Destroyed() override {
        _camera.reset();
        _targets.clear();
        _rigs.clear();
        _glow.reset();
        _brake.reset();
        _world.reset();
        _assets = {};
    }

private:
    static constexpr float MiddleX = 145, RowZ = 1.5f, DistanceM = 21;

    const std::vector<TrackVehicleKind> _kinds;
    TrackVisualAssets _assets;
    std::unique_ptr<TrackWorld> _world;
    std::vector<std::unique_ptr<TrackRig>> _rigs;
    std::unique_ptr<Platform::Mesh> _brake;
    std::unique_ptr<BrakeGlow> _glow;
    std::unique_ptr<Platform::Camera> _camera;
    std::vector<std::unique_ptr<Platform::RenderTexture>> _targets;
};

const Page bodies(
    "bodies",
    "The vehicles of the road, to one scale: --kind car|bike|pickup|truck|tractor for one alone, --view front|rear|side, --glow "
    "0..1 of the brakes, --lean and --steer in degrees to the left",
    [](TestApp& app, const PageSwitches& switches) {
        static constexpr std::string_view names[] = {"car", "bike", "pickup", "truck", "tractor"};
        std::vector<TrackVehicleKind> kinds;
        for (std::size_t i = 0; i < std::size(names); ++i)
            if (switches.Value("kind", std::string(names[i])) == names[i]) kinds.push_back(static_cast<TrackVehicleKind>(i));
        if (kinds.empty()) throw std::invalid_argument("No body is called " + switches.Value("kind", ""));
        auto& show = app.App.Add<Bodies>(kinds);
        app.Frames();
        show.Glow = static_cast<float>(switches.Number("glow", 0));
        show.LeanDegrees = static_cast<float>(switches.Number("lean", 0));
        show.SteerDegrees = static_cast<float>(switches.Number("steer", 0));

        struct View {
            std::string Name;
            float TurnDegrees;
        };
        std::vector<View> views{{"front", 42}, {"rear", -42}};
        const std::string chosen = switches.Value("view", "");
        if (chosen == "side")
            views = {{chosen, 0}};
        else if (!chosen.empty())
            std::erase_if(views, [&](const View& view) { return view.Name != chosen; });
        for (const View& view : views) {
            auto& image = app.Panel.Root().Make<Platform::Image>();
            image.Set(Platform::StyleProperty::Width, Platform::Percent(100));
            image.Set(Platform::StyleProperty::Height, Platform::Percent(100 / static_cast<float>(views.size())));
            image.SetTexture(
                show.Draw(view.TurnDegrees, app.Panel.PixelWidth(), app.Panel.PixelHeight() / static_cast<int>(views.size())));
        }
    });

}  // namespace

}  // namespace Torvane
