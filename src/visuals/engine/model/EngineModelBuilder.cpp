#include "visuals/engine/model/EngineModelBuilder.h"

#include <chrono>
#include <cmath>

#include "base/Rounding.h"
#include "platform/system/Log.h"
#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

namespace {

constexpr std::size_t ShaderCutGroups = 8;

void Frame(ModelBuild& build) {
    EngineModel& model = build.Model;
    const float b = build.D.B;
    const Platform::Bounds still = build.Static.ComputeBounds(), turning = build.Crank.ComputeBounds();
    const glm::vec3 low = glm::min(still.Center - still.Extents, turning.Center - turning.Extents);
    const glm::vec3 high = glm::max(still.Center + still.Extents, turning.Center + turning.Extents);
    model.Bounds = {(low + high) * 0.5f, (high - low) * 0.5f};
    model.ExplodedBounds = {model.Bounds.Center + glm::vec3(0, 0.9f * b, 0),
                            model.Bounds.Extents + glm::vec3(1.1f, 1.7f, 1.2f) * b};
    model.FloorY = low.y - 0.25f * b;
}

}  // namespace

int Seg(float detail, int n) {
    const double pairs = RoundHalfEven(static_cast<float>(n) * detail / 2);
    return pairs >= 4 && std::isfinite(pairs) ? 2 * static_cast<int>(pairs) : 8;
}

void AddSparkSphere(MeshBuilder& builder, float radius, float centerY) {
    constexpr int Rings = 8, Sides = 12;
    const int first = builder.VertexCount();
    for (int i = 0; i <= Rings; ++i)
        for (int j = 0; j <= Sides; ++j) {
            const float polar = static_cast<float>(i) * Pi / Rings, around = StepAngle(j, Sides);
            const glm::vec3 n(std::sin(polar) * std::cos(around), std::cos(polar), std::sin(polar) * std::sin(around));
            builder.Vertex(n * radius + glm::vec3(0, centerY, 0), n, {0, 2});
        }
    for (int i = 0; i < Rings; ++i)
        for (int j = 0; j < Sides; ++j) {
            const int a = first + (Sides + 1) * i + j;
            builder.Triangle(a, a + 1, a + Sides + 1);
            builder.Triangle(a + 1, a + Sides + 2, a + Sides + 1);
        }
}

void BuildShared(ModelBuild& build) {
    EngineModel& model = build.Model;
    const float b = build.D.B;
    // A closed column of height 1 that the renderer fits into each chamber, and a sphere at the plug.
    const float radius = build.Spec.IsRotary() ? 1 : 0.484f * b;
    MeshBuilder builder;
    const glm::vec2 profile[] = {{0, 0}, {radius, 0}, {radius, 1}, {0, 1}};
    builder.Lathe(profile, {0, 0, 0}, Upright, Seg(build.Detail, 28), 30);
    AddSparkSphere(builder, 0.075f * b, -0.06f * b);
    auto mesh = builder.ToMesh("GlowColumn");
    mesh->Bounds = {glm::vec3(0), glm::vec3(4)};
    model.Glow = std::make_unique<PartBatch>("Glow", std::move(mesh), build.Spec.CylinderCount());
    model.Glow->CastShadows = false;
    model.GlowRadius = radius;
    model.FlameRadius = 0.55f * b;

    for (const auto* batch : {&model.Pistons, &model.Rods, &model.Valves, &model.Springs, &model.Lobes, &model.Sprockets,
                              &model.Wheels, &model.Screws, &model.Throttle, &model.Rotors})
        model.Register(batch->get());
}

std::unique_ptr<EngineModel> Build(const EngineVisualSpec& spec, float detail) {
    const auto start = std::chrono::steady_clock::now();
    auto model = std::make_unique<EngineModel>();
    model->Spec = spec;
    MeshBuilder still, crank;
    still.Detail = crank.Detail = detail;
    ModelBuild build{model->Spec, Dims(spec), *model, still, crank, detail};

    if (spec.IsRotary()) {
        BuildRotary(build);
    } else {
        BuildPistonEngine(build);
        BuildMovingPistonParts(build);
    }
    BuildInduction(build);
    BuildShared(build);
    if (model->CutGroups.size() > ShaderCutGroups)
        Platform::Log::Error("EngineModelBuilder: more than 8 cut groups (shader limit)");

    model->StaticMesh = still.ToMesh("EngineStatic");
    const float weld = build.D.B > 0 ? 0.004f * build.D.B : 0.004f;
    model->LinesMesh = still.BuildFeatureLines("EngineLines", PartFlags::Casing, 32, weld);
    model->StaticPieces = still.FindPieces(weld);
    model->CrankMesh = crank.ToMesh("EngineCrank");
    for (const EngineVertex& vertex : std::as_const(*model->CrankMesh).Vertices<EngineVertex>())
        model->CrankCircles.emplace_back(glm::length(glm::vec2(vertex.Position)), vertex.Position.z, vertex.Explode.z);
    Frame(build);
    model->VertexCount = still.VertexCount() + crank.VertexCount();
    model->TriangleCount = still.TriangleCount() + crank.TriangleCount();
    model->BuildMilliseconds = std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
    return model;
}

}  // namespace Torvane::Visuals::EngineModelBuilder
