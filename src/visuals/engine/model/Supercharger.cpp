#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

namespace {

/// A supercharger that a belt drives, on the plenum that it fills.
struct SuperchargerBuild {
    ModelBuild& Build;
    const Plenum& Below;
    MeshBuilder& Out = Build.Static;
    float B = Build.D.B;

    /// The belt runs on a pulley of its own, in front of the one that drives the alternator.
    void BeltDrive(const glm::vec2& at, float radius) const {
        const float z = Build.ZPulley - 0.28f * B;
        const auto part = [&](MeshBuilder& out, int material, PartFlags flags) {
            SetPart(out, material, -1, flags, {0, 0, -1.9f * B}, 1, 0);
        };
        part(Build.Crank, EngineMat::Machined, PartFlags::None);
        std::vector<glm::vec2> profile{{0, -0.06f},     {0.2f, -0.06f}, {0.24f, 0},    {0.5f, 0},
                                       {0.52f, -0.14f}, {0.6f, -0.14f}, {0.6f, 0.14f}, {0, 0.14f}};
        for (glm::vec2& p : profile) p *= B;
        Build.Crank.Lathe(profile, {0, 0, z}, AboutX(90), 36, 30);
        part(Build.Crank, EngineMat::BlackOxide, PartFlags::None);
        Hex(Build.Crank, {0, 0, z - 0.06f * B}, 0.11f * B, 0.09f * B, AboutX(-90));
        part(Out, EngineMat::Machined, PartFlags::Accessory);
        Out.Cylinder({at, z - 0.14f * B}, {at, z + 0.02f * B}, radius, 28, 0.02f * B);
        part(Out, EngineMat::Belt, PartFlags::Accessory);
        Band(Out, BeltLoop(0.61f * B, at, radius + 0.01f * B, 32), 0.045f * B, z - 0.13f * B, z - 0.02f * B);
    }

    void Screw() const {
        EngineModel& model = Build.Model;
        const float length = model.ScrewLength = 0.82f * (Below.ZHigh - Below.ZLow);
        const glm::vec3 s = Below.At((Below.ZLow + Below.ZHigh) / 2) + Below.Direction * (0.85f * B),
                        explode = Below.Explode + Below.Direction * (1.2f * B);
        const auto part = [&](int material) { SetPart(Out, material, Build.CrankGroup, PartFlags::Accessory, explode, 1, 0); };
        part(EngineMat::HeadAlloy);
        Out.HollowBox(s, {1.4f * B, 0.95f * B, length + 0.2f * B}, 0.06f * B, 0.28f * B, Below.Turn);
        part(EngineMat::BrushedTrim);
        for (int k = -3; k <= 3; ++k)
            Out.Box(s + Below.Turn * glm::vec3(0, 0.48f * B, length * static_cast<float>(k) / 7.5f),
                    {0.84f * B, 0.06f * B, 0.05f * B}, 0.015f * B, Below.Turn);
        part(EngineMat::HeadAlloy);
        Out.Cylinder({s.x, s.y, s.z - 0.5f * length - 0.1f * B}, {s.x, s.y, Build.ZPulley - 0.28f * B}, 0.18f * B, 20, 0.02f * B);
        BeltDrive(s, 0.3f * B);
        for (const float x : {-0.31f * B, 0.31f * B}) model.ScrewPositions.push_back(s + Below.Turn * glm::vec3(x, 0, 0));
        model.ScrewExplode = explode;
        model.ScrewRotation = Below.Turn;
    }

    void Centrifugal() const {
        const auto part = [&](int material) {
            SetPart(Out, material, Below.CutGroup, PartFlags::Accessory, Below.Explode, 1, 0);
        };
        const glm::vec3 k = Below.At(Below.ZLow - 1.2f * B) - Below.Direction * (0.2f * B) - glm::vec3(0, 0.9f * B, 0);
        BuildCompressor(Build, k, Below.Explode, true, Below.CutGroup, 0);
        part(EngineMat::CompressorAlloy);
        const glm::vec3 outlet[] = {k + glm::vec3(0, 0.5f * B, 0.1f * B), k + glm::vec3(0, B, 0.35f * B),
                                    Below.At(Below.ZLow - 0.55f * B)};
        Out.Tube(outlet, 0.17f * B, 18, {.Wall = 0.02f * B, .CapStart = true, .CapEnd = true});
        part(EngineMat::Polished);
        Out.Cylinder({k.x, k.y, k.z + 0.18f * B}, {k.x, k.y, Build.ZPulley - 0.28f * B}, 0.12f * B, 20);
        BeltDrive(k, 0.22f * B);
    }
};

}  // namespace

void BuildSupercharger(ModelBuild& build, const Plenum& plenum) {
    const SuperchargerBuild supercharger{build, plenum};
    if (build.Spec.Supercharger == SuperchargerKind::Screw) supercharger.Screw();
    // Beside turbochargers there is no room for it.
    if (build.Spec.Supercharger == SuperchargerKind::Centrifugal && build.Model.TurboSlots.empty()) supercharger.Centrifugal();
}

}  // namespace Torvane::Visuals::EngineModelBuilder
