#include <algorithm>
#include <cmath>
#include <limits>

#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

namespace {

/// The plenum of one group of banks with all that hangs on it.
struct IntakeBuild : Plenum {
    IntakeBuild(ModelBuild& build, std::vector<const BankInfo*> banks) : Build(build), Banks(std::move(banks)) {}

    ModelBuild& Build;
    std::vector<const BankInfo*> Banks;
    const Dims& D = Build.D;
    MeshBuilder& Out = Build.Static;
    float B = D.B, A = 0.485f * D.HeadW;

    /// Bank-local, with x measured out from the port's face.
    glm::vec3 Outside(const BankInfo& bank, float x, float y, float z) const {
        return bank.Local(-(x * B + A) * static_cast<float>(bank.ExhaustSide), y, z);
    }
    void Part(int material) const { SetPart(Out, material, CutGroup, PartFlags::Accessory, Explode, 1, 0); }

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

    void Box() const {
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
        IntakeBuild intake(build, std::move(banks));
        intake.Place();
        intake.Box();
        // Throttle and supercharger feed all plenums from the first.
        if (!build.Model.HasThrottle) {
            intake.ThrottleBody();
            BuildSupercharger(build, intake);
        }
    }
}

}  // namespace Torvane::Visuals::EngineModelBuilder
