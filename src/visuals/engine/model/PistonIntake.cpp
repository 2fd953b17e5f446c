#include <algorithm>
#include <cmath>
#include <limits>

#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

namespace {

/// The plenum of one group of banks with all that hangs on it.
struct IntakeBuild {
    ModelBuild& Build;
    std::vector<const BankInfo*> Banks;
    const Dims& D = Build.D;
    MeshBuilder& Out = Build.Static;
    float B = D.B, A = 0.485f * D.HeadW;

    /// Where the plenum sits, and its middle.
    glm::vec3 Direction{0};
    glm::vec2 Center{0};
    float ZLow = 0, ZHigh = 0;
    int CutGroup = 0;
    glm::vec3 Explode{0};
    glm::quat Turn{1, 0, 0, 0};

    /// Bank-local, with x measured out from the port's face.
    glm::vec3 Outside(const BankInfo& bank, float x, float y, float z) const {
        return bank.Local(-(x * B + A) * static_cast<float>(bank.ExhaustSide), y, z);
    }
    void Part(int material) const { SetPart(Out, material, CutGroup, PartFlags::Accessory, Explode, 1, 0); }
    glm::vec3 At(float z) const { return {Center, z}; }

    void Place() {
        glm::vec3 mean(0);
        float low = std::numeric_limits<float>::max(), high = -low;
        for (const BankInfo* bank : Banks) {
            mean += Outside(*bank, 0, D.PortY, 0) / static_cast<float>(Banks.size());
            low = std::min(low, bank->Z0);
            high = std::max(high, bank->Z1);
        }
        if (Banks.size() == 1) {  // beside the head
            const BankInfo& bank = *Banks[0];
            Direction = bank.SideX * -static_cast<float>(bank.ExhaustSide);
            Center = glm::vec2(mean) + glm::vec2(Direction) * B + glm::vec2(bank.Direction) * (0.3f * B);
            CutGroup = bank.Index;
        } else {  // over the valley, clear of every cam cover
            Direction = Normalised(glm::vec3(mean.x, mean.y, 0));
            float height = 1.15f * B;
            for (const BankInfo* bank : Banks)
                height = std::max(height, 0.35f * B + glm::dot(Direction, bank->Local(0, D.CoverTop + 0.2f * B, 0) - mean));
            Center = glm::vec2(mean) + glm::vec2(Direction) * height;
            CutGroup = Build.IntakeGroup >= 0 ? Build.IntakeGroup : Build.CrankGroup;
        }
        Explode = Direction * (2.4f * B);
        Turn = RotationFromUp(Direction);
        ZLow = low + 0.1f * B;
        ZHigh = high - 0.1f * B;
    }

    void Plenum() const {
        Part(Build.Spec.Supercharger == SuperchargerKind::Screw ? EngineMat::HeadAlloy : EngineMat::IntakeComposite);
        Out.HollowBox(At((ZLow + ZHigh) / 2), {0.95f * B, 0.8f * B, ZHigh - ZLow}, 0.05f * B, 0.3f * B, Turn);
        for (const BankInfo* bank : Banks)
            for (const VisualCylinder& cylinder : bank->Cylinders) {
                const float z = static_cast<float>(cylinder.Z);
                const glm::vec3 port = Outside(*bank, -0.04f, D.PortY, z), out = Outside(*bank, 0.35f, D.PortY + 0.12f * B, z);
                const glm::vec3 in = At(z) - Direction * (0.08f * B);
                Out.Tube(std::array{port, out, out + 0.55f * (in - out) + Direction * (0.25f * B), in}, 0.1f * B, 14,
                         {.Wall = 0.015f * B, .CapStart = true, .CapEnd = true});
            }
    }

    void ThrottleBody() const {
        Part(EngineMat::Machined);
        Out.Ring(At(ZLow - 0.5f * B), At(ZLow + 0.05f * B), 0.29f * B, 0.23f * B, 28);
        Out.Ring(At(ZLow - 0.55f * B), At(ZLow - 0.46f * B), 0.33f * B, 0.23f * B, 28);
        Part(EngineMat::Black);
        Out.Box(At(ZLow - 0.225f * B) + glm::vec3(0.3f * B, 0, 0), {0.2f * B, 0.3f * B, 0.3f * B}, 0.04f * B);
        EngineModel& model = Build.Model;
        model.HasThrottle = true;
        model.ThrottlePosition = At(ZLow - 0.225f * B);
        model.ThrottleExplode = Explode;
        model.ThrottleRadius = 0.225f * B;
        model.ThrottleCutGroup = CutGroup;
    }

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

    void ScrewSupercharger() const {
        EngineModel& model = Build.Model;
        const float length = model.ScrewLength = 0.82f * (ZHigh - ZLow);
        const glm::vec3 s = At((ZLow + ZHigh) / 2) + Direction * (0.85f * B), explode = Explode + Direction * (1.2f * B);
        const auto part = [&](int material) { SetPart(Out, material, Build.CrankGroup, PartFlags::Accessory, explode, 1, 0); };
        part(EngineMat::HeadAlloy);
        Out.HollowBox(s, {1.4f * B, 0.95f * B, length + 0.2f * B}, 0.06f * B, 0.28f * B, Turn);
        part(EngineMat::BrushedTrim);
        for (int k = -3; k <= 3; ++k)
            Out.Box(s + Turn * glm::vec3(0, 0.48f * B, length * static_cast<float>(k) / 7.5f), {0.84f * B, 0.06f * B, 0.05f * B},
                    0.015f * B, Turn);
        part(EngineMat::HeadAlloy);
        Out.Cylinder({s.x, s.y, s.z - 0.5f * length - 0.1f * B}, {s.x, s.y, Build.ZPulley - 0.28f * B}, 0.18f * B, 20, 0.02f * B);
        BeltDrive(s, 0.3f * B);
        for (const float x : {-0.31f * B, 0.31f * B}) model.ScrewPositions.push_back(s + Turn * glm::vec3(x, 0, 0));
        model.ScrewExplode = explode;
        model.ScrewRotation = Turn;
    }

    void CentrifugalSupercharger() const {
        const glm::vec3 k = At(ZLow - 1.2f * B) - Direction * (0.2f * B) - glm::vec3(0, 0.9f * B, 0);
        BuildCompressor(Build, k, Explode, true, CutGroup, 0);
        Part(EngineMat::CompressorAlloy);
        const glm::vec3 outlet[] = {k + glm::vec3(0, 0.5f * B, 0.1f * B), k + glm::vec3(0, B, 0.35f * B), At(ZLow - 0.55f * B)};
        Out.Tube(outlet, 0.17f * B, 18, {.Wall = 0.02f * B, .CapStart = true, .CapEnd = true});
        Part(EngineMat::Polished);
        Out.Cylinder({k.x, k.y, k.z + 0.18f * B}, {k.x, k.y, Build.ZPulley - 0.28f * B}, 0.12f * B, 20);
        BeltDrive(k, 0.22f * B);
    }
};

}  // namespace

void BuildPistonIntake(ModelBuild& build) {
    // Each side of a W has a plenum of its own.
    const bool two = build.Spec.Architecture == EngineArchitecture::W && build.Banks.size() == 4;
    std::vector<std::vector<const BankInfo*>> groups(two ? 2 : 1);
    for (const BankInfo& bank : build.Banks)
        if (!bank.Cylinders.empty()) groups[two ? static_cast<std::size_t>(bank.Index / 2) : 0].push_back(&bank);
    for (auto& banks : groups) {
        if (banks.empty()) continue;
        IntakeBuild intake{build, std::move(banks)};
        intake.Place();
        intake.Plenum();
        // Throttle and supercharger feed all plenums from the first.
        if (!build.Model.HasThrottle) {
            intake.ThrottleBody();
            if (build.Spec.Supercharger == SuperchargerKind::Screw) intake.ScrewSupercharger();
            if (build.Spec.Supercharger == SuperchargerKind::Centrifugal && build.Model.TurboSlots.empty())
                intake.CentrifugalSupercharger();
        }
    }
}

}  // namespace Torvane::Visuals::EngineModelBuilder
