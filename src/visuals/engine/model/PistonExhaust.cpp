#include <algorithm>
#include <cmath>
#include <limits>

#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

namespace {

constexpr std::size_t LogManifoldCylinders = 5;

bool IsInner(const ModelBuild& build, const BankInfo& bank) {
    return build.Spec.Architecture == EngineArchitecture::W && build.Banks.size() == 4 && (bank.Index == 1 || bank.Index == 2);
}

// By bank. Fewer turbochargers than banks go to those whose exhaust points furthest to +x.
std::vector<int> TurbosPerBank(const ModelBuild& build) {
    std::vector<const BankInfo*> banks;
    for (const BankInfo& bank : build.Banks)
        if (!bank.Cylinders.empty()) banks.push_back(&bank);
    const int turbos = build.Spec.TurboCount;
    if (turbos < static_cast<int>(banks.size()))
        std::stable_sort(banks.begin(), banks.end(), [](const BankInfo* a, const BankInfo* b) {
            return a->SideX.x * static_cast<float>(a->ExhaustSide) > b->SideX.x * static_cast<float>(b->ExhaustSide);
        });
    std::vector<int> counts(build.Banks.size(), 0);
    for (int k = 0; k < turbos; ++k) ++counts[static_cast<std::size_t>(banks[static_cast<std::size_t>(k) % banks.size()]->Index)];
    return counts;
}

/// The exhaust of one bank.
struct ExhaustBuild {
    ModelBuild& Build;
    const BankInfo& Bank;
    const Dims& D = Build.D;
    MeshBuilder& Out = Build.Static;
    float B = D.B, E = static_cast<float>(Bank.ExhaustSide), A = 0.485f * D.HeadW;
    glm::vec3 Explode = Bank.HeadExplode + Bank.SideX * (1.1f * B * E);

    /// Bank-local, with x measured out from the port's face.
    glm::vec3 Outside(float x, float y, float z) const { return Bank.Local((x * B + A) * E, y, z); }
    void Part(float heat) const { SetPart(Out, EngineMat::Exhaust, Bank.Index, PartFlags::Accessory, Explode, 1, heat); }
    void Pipe(std::span<const glm::vec3> path, float radius, int segments, float from, float to, int samples = 6) const {
        Out.Tube(
            path, radius * B, segments,
            {.Wall = 0.02f * B, .SamplesPerSpan = samples, .HeatFrom = from, .HeatTo = to, .CapStart = true, .CapEnd = true});
    }

    void Turbos(int count) const {
        const bool inner = IsInner(Build, Bank);
        std::vector<glm::vec3> anchors;
        for (int t = 0; t < count; ++t) {
            const float place = static_cast<float>(t), all = static_cast<float>(count), length = Bank.Z1 - Bank.Z0;
            // The inner banks' stand side by side above the valley, one behind the other.
            if (inner)
                anchors.push_back({(0.95f * B + A) * E, D.Deck + 0.35f * B,
                                   Bank.Z0 + length * (place + (Bank.Index == 2 ? 0.5f : 0) + 0.25f) / (all + 0.5f)});
            else
                anchors.push_back({(1.2f * B + A) * E, D.Deck - 1.05f * B, Bank.Z0 + (place + 0.5f) * length / all});
        }
        for (int j = 0; j < count; ++j) {
            const glm::vec3 t = anchors[static_cast<std::size_t>(j)];
            const auto above = [&](float x, float y, float z) { return Bank.Local(t.x + x * B * E, t.y + y * B, z); };
            Part(1);
            for (const VisualCylinder& cylinder : Bank.Cylinders) {
                const float z = static_cast<float>(cylinder.Z);
                if (NearestIndex(anchors, z) != j) continue;
                const glm::vec3 runner[] = {Outside(-0.04f, D.PortY, z), Outside(0.3f, D.PortY - 0.05f * B, z),
                                            Outside(0.62f, D.PortY + 0.45f * (t.y + 0.62f * B - D.PortY), z + 0.4f * (t.z - z)),
                                            above(-0.1f, 0.94f, z + 0.85f * (t.z - z)), above(0, 0.67f, t.z)};
                Pipe(runner, 0.105f, 14, 1, 0.65f);
            }
            Part(0.7f);
            Out.Cylinder(above(0, 0.82f, t.z), above(0, 0.5f, t.z), 0.2f * B, 20, 0.02f * B);
            BuildTurbo(Build, Bank, Bank.Local(t.x, t.y, t.z), Bank.Index, Explode + Bank.SideX * (0.6f * B * E),
                       static_cast<int>(Build.Model.TurboSlots.size() % 2), count > 1);
        }
    }

    void Manifold() const {
        const glm::vec3 tail((0.75f * B + A) * E, D.Deck - 1.15f * B, Bank.Z1 + 0.25f * B);
        const auto beside = [&](float y, float z) { return Bank.Local(tail.x, tail.y + y * B, tail.z + z * B); };
        if (Bank.Cylinders.size() >= LogManifoldCylinders) {
            Part(0.8f);
            const float y = D.PortY - 0.45f * B;
            const glm::vec3 log[] = {Outside(0.55f, y, Bank.Z0 + 0.2f * B), Outside(0.55f, y, Bank.Z1 + 0.1f * B),
                                     beside(0.3f, -0.1f), beside(0, 0)};
            Pipe(log, 0.19f, 18, 0.85f, 0.6f);
            Out.Cylinder(Outside(0.55f, y, Bank.Z0 + 0.16f * B), Outside(0.55f, y, Bank.Z0 + 0.22f * B), 0.2f * B, 18);
            for (const VisualCylinder& cylinder : Bank.Cylinders) {
                const float z = static_cast<float>(cylinder.Z);
                const glm::vec3 drop[] = {Outside(-0.04f, D.PortY, z), Outside(0.3f, D.PortY - 0.1f * B, z),
                                          Outside(0.55f, D.PortY - 0.35f * B, z)};
                Pipe(drop, 0.1f, 12, 1, 0.85f);
            }
        } else {
            Part(1);
            for (const VisualCylinder& cylinder : Bank.Cylinders) {
                const float z = static_cast<float>(cylinder.Z);
                const glm::vec3 primary[] = {Outside(-0.04f, D.PortY, z), Outside(0.32f, D.PortY - 0.08f * B, z),
                                             Outside(0.62f, D.PortY - 0.6f * B, z + 0.35f * (tail.z - z)), beside(0.35f, -0.35f),
                                             beside(0, 0)};
                Pipe(primary, 0.1f, 14, 1, 0.6f);
            }
        }
        Part(0.5f);
        const glm::vec3 pipe[] = {beside(0, -0.05f), beside(-0.25f, 0.6f), beside(-0.45f, 1.3f)};
        Pipe(pipe, 0.17f, 18, 0.6f, 0.35f, 4);
    }
};

}  // namespace

void BuildPistonInduction(ModelBuild& build) {
    const std::vector<int> turbos = TurbosPerBank(build);
    for (const BankInfo& bank : build.Banks) {
        if (bank.Cylinders.empty()) continue;
        const ExhaustBuild exhaust{build, bank};
        if (const int count = turbos[static_cast<std::size_t>(bank.Index)])
            exhaust.Turbos(count);
        else
            exhaust.Manifold();
    }
    BuildPistonIntake(build);
}

}  // namespace Torvane::Visuals::EngineModelBuilder
