#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

// Of a single lying cylinder: an upright exhaust, an air cleaner, and the tank on top. Such an engine breathes by itself.
void BuildTractorInduction(ModelBuild& build) {
    const Dims& d = build.D;
    const BankInfo& bank = build.Banks[0];
    MeshBuilder& out = build.Static;
    const float b = d.B, side = static_cast<float>(bank.ExhaustSide), a = 0.485f * d.HeadW,
                z = static_cast<float>(bank.Cylinders[0].Z);
    const glm::vec3 s = bank.SideX * side;
    const auto part = [&](int material, const glm::vec3& explode, float heat) {
        SetPart(out, material, bank.Index, PartFlags::Accessory, explode, 1, heat);
    };

    const glm::vec3 exhaustAway = bank.HeadExplode + s * b;
    const glm::vec3 e1 = bank.Local((a - 0.04f * b) * side, d.PortY, z), e2 = bank.Local((0.45f * b + a) * side, d.PortY, z),
                    e3 = e2 + s * (0.4f * b);
    part(EngineMat::Exhaust, exhaustAway, 1);
    out.Tube(std::array{e1, e2, e3}, 0.13f * b, 16,
             {.Wall = 0.02f * b, .HeatFrom = 1, .HeatTo = 0.75f, .CapStart = true, .CapEnd = true});
    part(EngineMat::Exhaust, exhaustAway, 0.6f);
    HollowCylinder(out, e3, e3 + s * (1.6f * b), 0.34f * b, 28, 0.06f * b, 0.05f * b);
    part(EngineMat::Exhaust, exhaustAway, 0.35f);
    out.Tube(std::array{e3 + s * (1.55f * b), e3 + s * (2.3f * b)}, 0.11f * b, 14,
             {.Wall = 0.015f * b, .SamplesPerSpan = 2, .HeatFrom = 0.35f, .HeatTo = 0.2f, .CapStart = true, .CapEnd = true});
    part(EngineMat::BlackOxide, exhaustAway, 0);
    out.Cylinder(e3 + s * (2.3f * b) + glm::vec3(0, 0, 0.05f * b), e3 + s * (2.36f * b), 0.16f * b, 18);

    part(EngineMat::CoverPaint, bank.HeadExplode - s * b, 0);
    const glm::vec3 i1 = bank.Local(-(a - 0.04f * b) * side, d.PortY, z), i2 = bank.Local(-(0.5f * b + a) * side, d.PortY, z);
    const glm::vec3 i3 = i2 - s * (0.35f * b) + glm::vec3(0, 0, -0.2f * b);
    out.Tube(std::array{i1, i2, i3}, 0.12f * b, 16, {.Wall = 0.02f * b, .CapStart = true, .CapEnd = true});
    const glm::vec3 cleaner = i3 + glm::vec3(0, 0, -0.55f * b), half(0, 0, 0.6f * b);
    HollowCylinder(out, cleaner + half, cleaner - half, 0.45f * b, 28, 0.06f * b, 0.05f * b);

    const auto upper = [&](int material, float lift) {
        SetPart(out, material, build.CrankGroup, PartFlags::Casing, {0, lift * b, 0}, 1, 0);
    };
    const float head = d.Deck + 0.6f * d.SlabH, top = build.CrankcaseTop, middle = (head - 0.2f * b) / 2, box = middle - 0.4f * b;
    upper(EngineMat::CoverPaint, 1.6f);
    out.HollowBox({middle, top + 0.7f * b, z}, {head + 0.2f * b, 1.4f * b, 1.25f * d.BlockW}, 0.06f * b, 0.12f * b);
    upper(EngineMat::Machined, 1.6f);
    out.Ring({head - 0.6f * b, top + 1.35f * b, z}, {head - 0.6f * b, top + 1.75f * b, z}, 0.38f * b, 0.32f * b, 28);
    upper(EngineMat::CoverPaint, 2.6f);
    out.HollowBox({box, top + 1.75f * b, z}, {0.55f * (head + 0.2f * b), 0.7f * b, 1.1f * d.BlockW}, 0.06f * b, 0.15f * b);
    upper(EngineMat::BlackOxide, 2.6f);
    out.Cylinder({box, top + 2.1f * b, z}, {box, top + 2.2f * b, z}, 0.16f * b, 18);

    SetPart(out, EngineMat::Polished, build.CrankGroup, PartFlags::Accessory, {0, 2.6f * b, 0}, 1, 0);
    const glm::vec3 fuel[] = {{middle, top + 1.45f * b, z + 0.4f * b},
                              {0.8f * d.Deck, top + 0.3f * b, z + 0.6f * b},
                              bank.Local(0, d.CarrierTop + 0.1f * b, z + 0.3f * b)};
    out.Tube(fuel, 0.025f * b, 8, {.CapStart = true, .CapEnd = true});
}

}  // namespace Torvane::Visuals::EngineModelBuilder
