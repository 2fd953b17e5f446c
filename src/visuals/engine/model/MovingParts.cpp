#include <algorithm>
#include <cmath>

#include "base/Rounding.h"
#include "visuals/engine/model/EngineKinematics.h"
#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

namespace {

// The pin's axis at the origin, the crown towards +y.
MeshBuilder Piston(const ModelBuild& build) {
    const float b = build.D.B, crown = static_cast<float>(build.Spec.CompressionHeight);
    const int sides = Seg(build.Detail, 28);
    constexpr float Grooves[] = {0.245f, 0.175f, 0.105f};
    MeshBuilder out = build.NewPart(EngineMat::Machined);
    std::vector<glm::vec2> body{{0, -0.07f * b}, {0.4f * b, -0.09f * b}, {0.46f * b, -0.3f * b}, {0.494f * b, -0.29f * b}};
    for (const float t : Grooves) {
        const float y = crown - t * b;
        body.insert(body.end(), {{0.494f * b, y}, {0.472f * b, y}, {0.472f * b, y + 0.03f * b}, {0.494f * b, y + 0.03f * b}});
    }
    body.insert(body.end(), {{0.494f * b, crown - 0.02f * b}, {0.478f * b, crown}});
    out.Lathe(body, {}, Upright, sides, 30);

    out.Attr.Material = EngineMat::PistonCrown;
    const glm::vec2 top[] = {
        {0.478f * b, crown}, {0.34f * b, crown + 0.012f * b}, {0.12f * b, crown + 0.016f * b}, {0, crown + 0.016f * b}};
    out.Lathe(top, {}, Upright, sides, 50);

    out.Attr.Material = EngineMat::RingSteel;
    for (const float t : Grooves) {
        const float low = crown - t * b + 0.003f * b, high = low + 0.024f * b;
        const glm::vec2 ring[] = {{0.47f * b, low}, {0.497f * b, low}, {0.497f * b, high}, {0.47f * b, high}, {0.47f * b, low}};
        out.Lathe(ring, {}, Upright, sides, 30);
    }
    out.Attr.Material = EngineMat::Polished;
    out.Cylinder({0, 0, -0.44f * b}, {0, 0, 0.44f * b}, 0.115f * b, Seg(build.Detail, 16), 0.01f * b);
    return out;
}

// The big end at the origin, the small end at the rod's length along +y.
MeshBuilder Rod(const ModelBuild& build) {
    const float b = build.D.B, l = build.D.L;
    const float neck = 0.085f * b, small = 0.19f * b, waist = 0.15f * b, big = 0.36f * b;
    const float alpha = glm::degrees(std::acos(neck / small)), beta = glm::degrees(std::acos(waist / big));
    MeshBuilder out = build.NewPart(EngineMat::Forged);
    Polygon2D::Outline outline;
    Polygon2D::AddCircle(outline, {0, l}, small, 14, -alpha, 180 + 2 * alpha);
    outline.insert(outline.end(), {{-1.05f * neck, 0.62f * l}, {-1.02f * waist, 0.3f * l}});
    Polygon2D::AddCircle(outline, {0, 0}, big, 22, 180 - beta, 180 + 2 * beta);
    outline.insert(outline.end(), {{1.02f * waist, 0.3f * l}, {1.05f * neck, 0.62f * l}});
    out.Extrude(Polygon2D::EnsureCounterClockwise(outline), -0.105f * b, 0.105f * b, glm::mat4(1), 25, 0.018f * b);
    for (const float s : {1.0f, -1.0f}) out.Box({0, 0.47f * l, s * 0.095f * b}, {0.195f * b, 0.52f * l, 0.03f * b}, 0.008f * b);

    out.Attr.Material = EngineMat::BlackOxide;
    for (const float x : {-0.265f * b, 0.265f * b}) {
        out.Cylinder({x, -0.31f * b, 0}, {x, 0.1f * b, 0}, 0.038f * b, 10);
        Hex(out, {x, -0.30f * b, 0}, 0.07f * b, 0.06f * b);
    }
    out.Attr.Material = EngineMat::Bronze;
    out.Ring({0, l, -0.108f * b}, {0, l, 0.108f * b}, 0.135f * b, 0.118f * b, 20);
    out.Ring({0, 0, -0.108f * b}, {0, 0, 0.108f * b}, build.D.PinR + 0.018f * b, build.D.PinR + 0.004f * b, 28);
    return out;
}

// The face of the head at the origin, the stem along +y; an exhaust valve is the same, scaled.
MeshBuilder Valve(const ModelBuild& build) {
    const Dims& d = build.D;
    const float b = d.B, head = d.IntakeHeadR, stem = d.BucketTop - d.BucketH;
    MeshBuilder out = build.NewPart(EngineMat::Polished);
    const glm::vec2 profile[] = {{0, 0},
                                 {head, 0},
                                 {head, 0.018f * b},
                                 {0.62f * head, 0.055f * b},
                                 {0.05f * b, 0.15f * b},
                                 {0.033f * b, 0.23f * b},
                                 {0.033f * b, stem + 0.02f * b},
                                 {0, stem + 0.02f * b}};
    out.Lathe(profile, {}, Upright, Seg(build.Detail, 20), 28);
    out.Attr.Material = EngineMat::BlackOxide;
    out.Cylinder({0, stem - 0.03f * b, 0}, {0, stem, 0}, 0.105f * b, Seg(build.Detail, 16));
    out.Attr.Material = EngineMat::Machined;
    out.Cylinder({0, stem, 0}, {0, d.BucketTop, 0}, 0.14f * b, Seg(build.Detail, 20), 0.01f * b);
    return out;
}

MeshBuilder Spring(const ModelBuild& build) {
    constexpr float Turns = 6.5f;
    const float b = build.D.B;
    const int steps = static_cast<int>(RoundHalfEven((std::clamp(build.Detail, 0.0f, 1.0f) * 3 + 5) * Turns));
    std::vector<glm::vec3> coil;
    for (int i = 0; i <= steps; ++i) {
        const float t = static_cast<float>(i) / static_cast<float>(steps), angle = t * Turns * TwoPi;
        coil.push_back(
            {0.102f * b * std::cos(angle), 0.017f * b + (build.D.SpringLength - 0.034f * b) * t, 0.102f * b * std::sin(angle)});
    }
    MeshBuilder out = build.NewPart(EngineMat::Forged);
    out.Tube(coil, 0.017f * b, build.Detail < 0.8f ? 4 : 5, {.SamplesPerSpan = 2, .CapStart = true, .CapEnd = true});
    return out;
}

}  // namespace

Polygon2D::Outline CamProfile(const Dims& d) {
    constexpr int Points = 160;
    using namespace EngineKinematics;
    const auto lift = [&](double angle) {
        constexpr double Peak = (IntakeOpen + IntakeClose) / 2;
        return ValveLift(Wrap(2 * angle * 360 / Tau + Peak, 720), IntakeOpen, IntakeClose) * static_cast<double>(d.Lift);
    };
    Polygon2D::Outline points;
    for (int i = 0; i < Points; ++i) {
        const double angle = -Tau / 2 + i * Tau / Points;
        const double slope = (lift(angle + 1e-4) - lift(angle - 1e-4)) / 2e-4,
                     reach = static_cast<double>(d.CamBaseR) + lift(angle);
        points.push_back({static_cast<float>(-std::cos(angle) * slope - std::sin(angle) * reach),
                          static_cast<float>(std::sin(angle) * slope - std::cos(angle) * reach)});
    }
    return Polygon2D::ConvexHull(points);
}

void BuildMovingPistonParts(ModelBuild& build) {
    EngineModel& model = build.Model;
    const int cylinders = build.Spec.CylinderCount(), valves = cylinders * build.Spec.ValvesPerCylinder;
    const auto batch = [](const char* name, const char* mesh, const MeshBuilder& builder, int capacity) {
        return std::make_unique<PartBatch>(Text(std::string_view(name)), builder.ToMesh(Text(std::string_view(mesh))), capacity);
    };
    model.Pistons = batch("Pistons", "Piston", Piston(build), cylinders);
    model.Rods = batch("Rods", "Rod", Rod(build), cylinders);
    model.Valves = batch("Valves", "Valve", Valve(build), valves);
    model.Springs = batch("Springs", "Spring", Spring(build), valves);
    MeshBuilder lobe = build.NewPart(EngineMat::Polished);
    lobe.Extrude(CamProfile(build.D), -0.075f * build.D.B, 0.075f * build.D.B, glm::mat4(1), 40, 0.008f * build.D.B);
    model.Lobes = batch("Lobes", "CamLobe", lobe, valves);
}

}  // namespace Torvane::Visuals::EngineModelBuilder
