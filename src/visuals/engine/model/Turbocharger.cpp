#include <algorithm>
#include <cmath>

#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

void Volute(MeshBuilder& out, const glm::vec3& center, float spiralR, float spiralGrow, float r0, float r1, float endDeg,
            float direction) {
    constexpr int Points = 15;
    std::vector<glm::vec3> path;
    for (int i = 0; i < Points; ++i) {
        const float t = static_cast<float>(i) / (Points - 1), angle = glm::radians(endDeg - direction * 320 * (1 - t));
        path.push_back(center + (spiralR + t * spiralGrow) * glm::vec3(std::cos(angle), std::sin(angle), 0));
    }
    out.Tube(path, r1, 18,
             {.SamplesPerSpan = 3,
              .RadiusAt = [=](float t) { return r0 + std::clamp(t, 0.0f, 1.0f) * (r1 - r0); },
              .CapStart = true,
              .CapEnd = true});
}

void BuildTurbo(ModelBuild& build, const BankInfo& bank, const glm::vec3& center, int cutGroup, const glm::vec3& explode,
                int channel, bool crowded) {
    const float b = build.D.B, side = static_cast<float>(bank.ExhaustSide);
    MeshBuilder& out = build.Static;
    const auto part = [&](int material, float heat) {
        SetPart(out, material, cutGroup, PartFlags::Accessory, explode, 0.95f, heat);
    };
    const auto at = [&](float x, float y, float z) { return center + b * glm::vec3(x, y, z); };

    part(EngineMat::TurbineIron, 0.9f);
    Volute(out, center, 0.34f * b, 0.13f * b, 0.12f * b, 0.27f * b, 90, 1);
    out.Cylinder(at(0, 0, -0.2f), at(0, 0, 0.22f), 0.36f * b, 28, 0.04f * b);

    part(EngineMat::Exhaust, 0.55f);
    const glm::vec3 away[] = {at(0, 0, 0.15f), at(0, 0, 0.6f), at(0, -0.45f, 1.1f), at(0, -0.85f, 1.7f)};
    // Beside another turbocharger there is only room downwards.
    const glm::vec3 down[] = {at(0, 0, 0.15f), at(0, 0, 0.42f), at(0, -0.45f, 0.72f), at(0, -1.2f, 0.8f)};
    out.Tube(crowded ? down : away, 0.22f * b, 20,
             {.Wall = 0.02f * b, .HeatFrom = 0.55f, .HeatTo = 0.25f, .CapStart = true, .CapEnd = true});

    part(EngineMat::Block, 0);
    out.Cylinder(at(0, 0, -0.2f), at(0, 0, -0.52f), 0.19f * b, 20, 0.02f * b);
    part(EngineMat::Polished, 0);
    const glm::vec3 oil[] = {at(0, 0.19f, -0.36f), at(0, 0.5f, -0.4f), at(-0.3f * side, 0.8f, -0.3f)};
    out.Tube(oil, 0.025f * b, 8, {.CapStart = true, .CapEnd = true});

    BuildCompressor(build, at(0, 0, -0.72f), explode, false, cutGroup, channel);

    part(EngineMat::AccentAnodized, 0);
    out.Cylinder(at(0, -0.62f, -0.7f), at(0, -0.62f, -0.5f), 0.13f * b, 20, 0.03f * b);
    part(EngineMat::Polished, 0);
    out.Cylinder(at(0, -0.62f, -0.5f), at(0, -0.42f, -0.05f), 0.018f * b, 6);
}

void BuildCompressor(ModelBuild& build, const glm::vec3& center, const glm::vec3& explode, bool centrifugal, int cutGroup,
                     int channel) {
    const float b = build.D.B;
    MeshBuilder& out = build.Static;
    const auto part = [&](int material) { SetPart(out, material, cutGroup, PartFlags::Accessory, explode, 0.95f, 0); };
    const auto at = [&](float x, float y, float z) { return center + b * glm::vec3(x, y, z); };

    part(EngineMat::CompressorAlloy);
    Volute(out, center, 0.4f * b, 0.12f * b, 0.1f * b, 0.2f * b, 90, -1);
    out.Cylinder(at(0, 0, -0.16f), at(0, 0, 0.18f), 0.42f * b, 32, 0.05f * b);
    out.Ring(at(0, 0, -0.62f), at(0, 0, -0.16f), 0.33f * b, 0.27f * b, 32);
    out.Ring(at(0, 0, -0.66f), at(0, 0, -0.6f), 0.37f * b, 0.27f * b, 32);
    if (!centrifugal) {  // a supercharger blows straight into the throttle body
        const glm::vec3 outlet[] = {at(0.36f, 0.3f, 0), at(0.5f, 0.65f, 0), at(0.45f, 1, -0.15f)};
        out.Tube(outlet, 0.15f * b, 16, {.Wall = 0.02f * b, .CapStart = true, .CapEnd = true});
        part(EngineMat::Black);
        const glm::vec3 hose[] = {at(0.45f, 1, -0.15f), at(0.4f, 1.3f, -0.3f), at(0.2f, 1.5f, -0.35f)};
        out.Tube(hose, 0.17f * b, 16, {.Wall = 0.03f * b, .SamplesPerSpan = 4, .CapStart = true, .CapEnd = true});
    }
    build.Model.TurboSlots.push_back({.WheelPosition = at(0, 0, -0.27f),
                                      .WheelRotation = AboutX(-90),
                                      .Explode = explode,
                                      .SpoolChannel = channel,
                                      .Centrifugal = centrifugal,
                                      .CutGroup = cutGroup});
}

}  // namespace Torvane::Visuals::EngineModelBuilder
