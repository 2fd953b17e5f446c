#include <algorithm>
#include <cmath>

#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

void TwistedLobes(MeshBuilder& out, int lobes, float outer, float root, float length, float twistDeg, int points) {
    constexpr int Stations = 18;
    Polygon2D::Outline profile;
    for (int i = 0; i < points; ++i) {
        const float angle = StepAngle(i, points);
        const float c = std::pow(std::clamp(0.5f * std::cos(static_cast<float>(lobes) * angle) + 0.5f, 0.0f, 1.0f), 0.7f);
        profile.push_back((root + (outer - root) * c) * glm::vec2(std::cos(angle), std::sin(angle)));
    }
    const auto turned = [&](int station) {
        const float angle = glm::radians(static_cast<float>(station) / Stations * twistDeg), c = std::cos(angle),
                    s = std::sin(angle);
        Polygon2D::Outline result;
        for (const glm::vec2& p : profile) result.push_back({p.x * c - p.y * s, p.x * s + p.y * c});
        return result;
    };
    const auto at = [&](int index) { return static_cast<std::size_t>((index + points) % points); };

    const int first = out.VertexCount();
    for (int a = 0; a <= Stations; ++a) {
        const Polygon2D::Outline ring = turned(a);
        const float z = static_cast<float>(a) / Stations * length - length / 2;
        for (int j = 0; j < points; ++j) {
            const glm::vec2 chord = ring[at(j + 1)] - ring[at(j - 1)];
            out.Vertex({ring[at(j)], z}, Normalised(glm::vec3(chord.y, -chord.x, 0)), {static_cast<float>(j), z});
        }
    }
    for (int a = 0; a < Stations; ++a)
        for (int j = 0; j < points; ++j) {
            const int next = (j + 1) % points, row = first + a * points, above = row + points;
            out.Quad(row + j, row + next, above + next, above + j);
        }
    const std::vector<int> triangles = Polygon2D::Triangulate(profile);
    for (const bool back : {false, true}) {
        const Polygon2D::Outline ring = turned(back ? Stations : 0);
        const int cap = out.VertexCount();
        for (const glm::vec2& p : ring) out.Vertex({p, back ? length / 2 : -length / 2}, {0, 0, back ? 1 : -1}, p);
        for (std::size_t t = 0; t + 2 < triangles.size(); t += 3)
            out.Triangle(cap + triangles[t], cap + triangles[t + (back ? 1 : 2)], cap + triangles[t + (back ? 2 : 1)]);
    }
}

namespace {

// The nose along +y; one mesh for turbochargers and superchargers.
MeshBuilder CompressorWheel(const ModelBuild& build) {
    const float b = build.D.B;
    MeshBuilder out = build.NewPart(EngineMat::Machined);
    const glm::vec2 hub[] = {{0, -0.10f * b},        {0.25f * b, -0.10f * b}, {0.22f * b, -0.04f * b},
                             {0.09f * b, 0.08f * b}, {0.05f * b, 0.16f * b},  {0, 0.17f * b}};
    out.Lathe(hub, {}, Upright, 24, 30);
    const Polygon2D::Outline full{
        {0.06f * b, -0.08f * b}, {0.245f * b, -0.08f * b}, {0.235f * b, 0}, {0.19f * b, 0.10f * b}, {0.06f * b, 0.15f * b}};
    const Polygon2D::Outline splitter{
        {0.12f * b, -0.08f * b}, {0.24f * b, -0.08f * b}, {0.235f * b, -0.02f * b}, {0.13f * b, 0.03f * b}};
    for (int i = 0; i < 12; ++i) {
        const glm::quat turn = glm::angleAxis(glm::radians(30.0f * static_cast<float>(i)), Up) * AboutX(18);
        out.Extrude(i % 2 ? splitter : full, -0.008f * b, 0.008f * b, glm::mat4_cast(turn), 10);
    }
    out.Attr.Material = EngineMat::BlackOxide;
    Hex(out, {0, 0.17f * b, 0}, 0.035f * b, 0.03f * b);
    return out;
}

MeshBuilder ScrewRotor(const ModelBuild& build) {
    const float b = build.D.B, length = build.Model.ScrewLength;
    MeshBuilder out = build.NewPart(EngineMat::Forged);
    TwistedLobes(out, 4, 0.26f * b, 0.16f * b, length, 150, 48);
    out.Attr.Material = EngineMat::Polished;
    out.Cylinder({0, 0, -(0.5f * length + 0.12f * b)}, {0, 0, 0.5f * length + 0.12f * b}, 0.06f * b, 12);
    return out;
}

// In the xy plane, the shaft along x.
MeshBuilder ThrottlePlate(const ModelBuild& build) {
    const float b = build.D.B, radius = build.Model.ThrottleRadius;
    MeshBuilder out = build.NewPart(EngineMat::Machined);
    out.Cylinder({0, 0, -0.012f * b}, {0, 0, 0.012f * b}, radius, 28, 0.004f * b);
    out.Attr.Material = EngineMat::Polished;
    out.Cylinder({-1.25f * radius, 0, 0}, {1.25f * radius, 0, 0}, 0.03f * b, 10);
    out.Attr.Material = EngineMat::BlackOxide;
    for (const float x : {-0.08f * b, 0.08f * b}) out.Cylinder({x, 0, -0.02f * b}, {x, 0, 0.02f * b}, 0.02f * b, 6);
    return out;
}

}  // namespace

void BuildInduction(ModelBuild& build) {
    EngineModel& model = build.Model;
    if (build.Spec.IsRotary())
        BuildRotaryInduction(build);
    else if (build.Spec.Architecture == EngineArchitecture::Single)
        BuildTractorInduction(build);
    else
        BuildPistonInduction(build);

    if (!model.TurboSlots.empty())
        model.Wheels = std::make_unique<PartBatch>("CompressorWheels", CompressorWheel(build).ToMesh("CompressorWheel"),
                                                   static_cast<int>(model.TurboSlots.size()));
    if (!model.ScrewPositions.empty())
        model.Screws = std::make_unique<PartBatch>("ScrewRotors", ScrewRotor(build).ToMesh("ScrewRotor"),
                                                   static_cast<int>(model.ScrewPositions.size()));
    if (model.HasThrottle)
        model.Throttle = std::make_unique<PartBatch>("ThrottlePlate", ThrottlePlate(build).ToMesh("ThrottlePlate"), 1);
}

}  // namespace Torvane::Visuals::EngineModelBuilder
