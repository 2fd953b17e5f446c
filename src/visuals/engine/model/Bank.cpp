/*
 * Builds the static meshes of one cylinder bank, from the block up to the cover, with a timing
 * case at the front. BuildBank puts the shared mesh builder into the bank's frame, runs the
 * BankBuild steps, which place their shapes in that frame, and then restores the identity
 * transform. The steps call Part or SetPart before adding shapes, because material, group and
 * explode offset are builder state that holds for the shapes that follow. Margins and small parts
 * are sized as multiples of B, so they scale with the engine.
 */
#include <algorithm>
#include <cmath>

#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

namespace {

/// One bank under construction: block, head, valve gear, covers. All coordinates are the bank's own.
struct BankBuild {
    // BuildBank fills the members down to Segments by position, so their order must match that
    // initialiser. The later ones are computed from these and must stay below them.
    const EngineVisualSpec& Spec;
    const Dims& D;
    const BankInfo& Bank;
    std::span<const float> Edges, BoreZ;
    MeshBuilder& Out;
    int Segments;

    float B = D.B, E = static_cast<float>(Bank.ExhaustSide);
    float Z0 = Bank.Z0, Z1 = Bank.Z1, Length = Z1 - Z0, Middle = (Z0 + Z1) / 2;
    float SlabTop = D.Deck + D.Gasket + D.SlabH;

    void Part(int material, float occlusion, const glm::vec3& explode) const {
        SetPart(Out, material, Bank.Index, PartFlags::Casing, explode, occlusion, 0);
    }

    void Block() const {
        Part(EngineMat::Block, 0.92f, {});
        Out.BoredBlock(glm::mat4(1), D.BlockW, D.BoreBottom, D.Deck, Edges, BoreZ, D.BoreR, Segments, EngineMat::Liner);
        const float band = D.BoreBottom + 0.45f * (D.Deck - D.BoreBottom), height = D.Deck - D.BoreBottom;
        for (const float s : Sides) {
            const float x = s * (D.BlockW / 2 + 0.01f * B);
            Out.Box({x, D.Deck - 0.05f * B, Middle}, {0.05f * B, 0.1f * B, Length + 0.02f * B}, 0.02f * B);
            Out.Box({x, band, Middle}, {0.03f * B, 0.06f * B, Length}, 0.015f * B);
        }
        // Ribs stand at the inner edges, not at the two ends. Writing the test as i + 1 < size
        // avoids the unsigned wrap that size - 1 would give for an empty span.
        for (std::size_t i = 1; i + 1 < Edges.size(); ++i)
            for (const float s : Sides)
                Out.Box({s * (D.BlockW / 2 + 0.02f * B), (D.BoreBottom + D.Deck) / 2, Edges[i]},
                        {0.05f * B, 0.86f * height, 0.08f * B}, 0.012f * B);
        Part(EngineMat::Bronze, 0.85f, {});
        for (const float z : BoreZ)
            Out.Cylinder({-E * (D.BlockW / 2 - 0.01f * B), band - 0.2f * B, z},
                         {-E * (D.BlockW / 2 + 0.035f * B), band - 0.2f * B, z}, 0.1f * B, 16, 0.012f * B);
    }

    void Head() const {
        Part(EngineMat::Gasket, 0.9f, Bank.HeadExplode * 0.5f);
        // Edges is a view of the caller's data, so the gasket widens a copy by 0.01 B at both
        // ends. There must be at least one edge, as front and back are read.
        std::vector<float> edges(Edges.begin(), Edges.end());
        edges.front() -= 0.01f * B;
        edges.back() += 0.01f * B;
        Out.BoredBlock(glm::mat4(1), D.BlockW + 0.04f * B, D.Deck, D.Deck + D.Gasket, edges, BoreZ, D.BoreR, Segments,
                       EngineMat::Gasket);

        Part(EngineMat::HeadAlloy, 0.95f, Bank.HeadExplode);
        Out.Box({0, D.Deck + D.Gasket + D.SlabH / 2, Middle}, {0.97f * D.HeadW, D.SlabH, Length + 0.04f * B}, 0.03f * B);
        Part(EngineMat::HeadAlloy, 0.6f, Bank.HeadExplode);
        for (const float z : BoreZ)
            for (const float s : Sides) {
                // The comparison of floats is exact, so ExhaustSide must hold the same values as
                // Sides. Otherwise both ports would take the intake position.
                const float seat = s == E ? D.ExhaustX : D.IntakeX;
                // The path climbs outwards from near the valve seat to PortY. The slab's side face
                // is at 0.485 HeadW, half of 0.97 HeadW, so the port ends 0.005 B inside it.
                const glm::vec3 port[] = {{0.8f * seat * s, D.SeatY + 0.07f * B, z},
                                          {(seat + 0.16f * B) * s, D.SeatY + 0.17f * B, z},
                                          {(0.485f * D.HeadW - 0.005f * B) * s, D.PortY, z}};
                Out.Tube(port, 0.105f * B, 14, {.InvertedOnly = true});
            }

        Part(EngineMat::HeadAlloy, 0.9f, Bank.HeadExplode);
        const float height = D.CarrierTop - SlabTop, y = (SlabTop + D.CarrierTop) / 2;
        for (const float s : Sides)
            Out.Box({s * (D.HeadW / 2 - D.WallT / 2), y, Middle}, {D.WallT, height, Length + 0.04f * B}, 0.012f * B);
        for (const float z : EndWalls()) Out.Box({0, y, z}, {D.HeadW - 2 * D.WallT, height, D.WallT}, 0.01f * B);
    }

    // The outer faces lie 0.02 B beyond Z0 and Z1, flush with the carrier side walls, which are
    // 0.04 B longer than the bank. Half the wall thickness is taken off to get the centres.
    std::array<float, 2> EndWalls() const { return {Z0 - 0.02f * B + D.WallT / 2, Z1 + 0.02f * B - D.WallT / 2}; }

    void Camshafts() const {
        // A tower is 0.13 B deep, so its half depth of 0.065 B stays just inside this margin and
        // the end towers do not run into the end walls.
        const float margin = D.WallT + 0.07f * B;
        for (const float x : CamXs(D, Bank)) {
            for (const float edge : Edges) {
                // The inner max keeps the upper limit from falling below the lower one, which
                // std::clamp does not allow. With Z0 = 0, Z1 = 0.2 and margin = 0.15 the upper
                // limit would be 0.05; it becomes 0.15 instead.
                const float z = std::clamp(edge, Z0 + margin, std::max(Z0 + margin, Z1 - margin));
                // The cap holds the shaft down on its tower.
                Part(EngineMat::HeadAlloy, 0.8f, Bank.HeadExplode);
                // The cap reaches from 0.07 B below the cam axis to 0.13 B above it, so it rests
                // on this tower top and carries the bolts on its own top. The tower moves with the
                // head, but cap and bolts move with the camshaft.
                const float top = D.CamAxisY - 0.07f * B;
                Out.Box({x, (SlabTop + top) / 2, z}, {0.2f * B, top - SlabTop, 0.13f * B}, 0.01f * B);
                Part(EngineMat::HeadAlloy, 0.8f, Bank.CamExplode);
                Out.Box({x, D.CamAxisY + 0.03f * B, z}, {0.36f * B, 0.2f * B, 0.13f * B}, 0.025f * B);
                Part(EngineMat::BlackOxide, 0.8f, Bank.CamExplode);
                for (const float s : Sides) Hex(Out, {x + 0.13f * B * s, D.CamAxisY + 0.13f * B, z}, 0.045f * B, 0.05f * B);
            }
            // The shaft bypasses Part to get group -1 and no casing flag, so it does not belong to
            // the bank's group as the castings do.
            SetPart(Out, EngineMat::Polished, -1, PartFlags::None, Bank.CamExplode, 0.8f, 0);
            Out.Cylinder({x, D.CamAxisY, Z0 - 0.12f * B}, {x, D.CamAxisY, Z1 - 0.01f * B}, 0.085f * B, 16, 0.01f * B);
        }
        Part(EngineMat::BlackOxide, 0.8f, Bank.HeadExplode);
        for (const float edge : Edges)
            for (const float s : Sides) {
                const glm::vec3 at(0.62f * B * s, SlabTop,
                                   std::clamp(edge, Z0 + 0.12f * B, std::max(Z0 + 0.12f * B, Z1 - 0.12f * B)));
                Hex(Out, at, 0.06f * B, 0.07f * B);
                Out.Cylinder(at + glm::vec3(0, 0.07f * B, 0), at + glm::vec3(0, 0.085f * B, 0), 0.045f * B, 8);
            }
    }

    void Injector(float z) const {
        Part(EngineMat::Polished, 0.8f, Bank.HeadExplode);
        Out.Cylinder({0, D.SeatY - 0.01f * B, z}, {0, D.CarrierTop + 0.12f * B, z}, 0.06f * B, 12, 0.01f * B);
        Hex(Out, {0, SlabTop + 0.02f * B, z}, 0.1f * B, 0.08f * B);
        Part(EngineMat::Black, 0.8f, Bank.HeadExplode);
        Out.Box({0, D.CarrierTop + 0.17f * B, z}, {0.16f * B, 0.1f * B, 0.2f * B}, 0.02f * B);
    }

    // The metal and ceramic parts move with the head, while the black sleeve moves with the cover.
    // Assembled, the sleeve overlaps the ceramic by 0.02 B, from 0.04 B to 0.02 B below
    // CarrierTop, so no gap shows.
    void SparkPlug(float z) const {
        Part(EngineMat::Polished, 0.8f, Bank.HeadExplode);
        Out.Cylinder({0, D.SeatY - 0.015f * B, z}, {0, D.SeatY + 0.12f * B, z}, 0.03f * B, 8);
        Part(EngineMat::BlackOxide, 0.8f, Bank.HeadExplode);
        Hex(Out, {0, SlabTop - 0.01f * B, z}, 0.085f * B, 0.08f * B);
        Part(EngineMat::Ceramic, 0.8f, Bank.HeadExplode);
        Out.Cylinder({0, SlabTop + 0.07f * B, z}, {0, D.CarrierTop - 0.02f * B, z}, 0.05f * B, 12, 0.012f * B);
        Part(EngineMat::Black, 0.8f, Bank.CoverExplode);
        Out.Cylinder({0, D.CarrierTop - 0.04f * B, z}, {0, D.CoverTop - 0.02f * B, z}, 0.075f * B, 12, 0.01f * B);
    }

    void Cover() const {
        Part(EngineMat::CoverPaint, 0.95f, Bank.CoverExplode);
        // Leaves one wall thickness for the lid. The lid is 1.1 WallT thick and so sinks 0.1 WallT
        // into the walls, which closes the joint.
        const float h = D.CoverTop - D.CarrierTop - D.WallT;
        for (const float s : Sides)
            Out.Box({s * (D.HeadW / 2 - D.WallT / 2 + 0.01f * B), D.CarrierTop + h / 2, Middle},
                    {D.WallT + 0.02f * B, h, Length + 0.06f * B}, 0.02f * B);
        for (const float z : EndWalls())
            Out.Box({0, D.CarrierTop + h / 2, z}, {D.HeadW - 2 * D.WallT, h, D.WallT + 0.01f * B}, 0.01f * B);
        Out.Box({0, D.CoverTop - 0.55f * D.WallT, Middle}, {D.HeadW + 0.02f * B, 1.1f * D.WallT, Length + 0.08f * B}, 0.045f * B);
        Frame(Out, {0, D.CarrierTop + 0.025f * B, Middle}, {D.HeadW + 0.06f * B, 0.05f * B, Length + 0.11f * B}, 0.12f * B,
              0.12f * B, 0.015f * B);
        Part(EngineMat::BrushedTrim, 0.95f, Bank.CoverExplode);
        for (const float s : Sides)
            Out.Box({0.47f * B * s, D.CoverTop + 0.01f * B, Middle}, {0.07f * B, 0.05f * B, 0.92f * (Length + 0.04f * B)},
                    0.02f * B);
        Part(EngineMat::BlackOxide, 0.95f, Bank.CoverExplode);
        // The spacing is at least 0.55 B and grows on long banks, which limits a side to ten
        // bolts. With B = 1, a length of 8 gives a step of 0.8 and ten bolts; a length of 2 gives
        // 0.55 and four.
        const float step = std::max(0.55f * B, Length / 10);
        for (float z = Z0 + 0.15f * B; z < Z1 - 0.1f * B; z += step)
            for (const float s : Sides)
                Hex(Out, {s * (D.HeadW / 2 + 0.005f * B), D.CarrierTop + 0.05f * B, z}, 0.04f * B, 0.035f * B);
        // The boxes below sit over the spark plugs, which a diesel does not get; BuildBank gives
        // it injectors instead.
        if (Spec.Diesel) return;
        Part(EngineMat::Black, 0.95f, Bank.CoverExplode);
        for (const float z : BoreZ) {
            Out.Box({0, D.CoverTop + 0.09f * B, z}, {0.3f * B, 0.14f * B, 0.46f * B}, 0.035f * B);
            Out.Box({-E * 0.12f * B, D.CoverTop + 0.12f * B, z + 0.2f * B}, {0.12f * B, 0.1f * B, 0.12f * B}, 0.02f * B);
        }
    }

    void TimingCase() const {
        const glm::vec3 explode = glm::vec3(0, 0, -1.5f * B) + Bank.HeadExplode * 0.5f;
        const float bottom = D.BoreBottom + (Spec.Architecture == EngineArchitecture::W ? 0.75f * B : 0),
                    top = D.CoverTop - 0.06f * B;
        Part(EngineMat::HeadAlloy, 0.92f, explode);
        Out.Box({0, (bottom + top) / 2, Z0 - 0.115f * B}, {0.98f * D.HeadW, top - bottom, 0.21f * B}, 0.08f * B);
        Part(EngineMat::BlackOxide, 0.92f, explode);
        for (int i = 0; i < 6; ++i)
            for (const float s : Sides) {
                // The fraction i / 5 runs from 0 to 1, so the bolts spread from 0.15 B above the
                // bottom to 0.2 B below CoverTop.
                const float y = bottom + 0.15f * B + static_cast<float>(i) / 5 * (D.CoverTop - 0.35f * B - bottom);
                Hex(Out, {s * (0.49f * D.HeadW - 0.13f * B), y, Z0 - 0.22f * B}, 0.038f * B, 0.035f * B, AboutX(-90));
            }
        // The filler-like cap goes on the bank with index 0 alone, on the side away from the
        // exhaust.
        if (Bank.Index != 0) return;
        Part(EngineMat::AccentAnodized, 0.92f, Bank.CoverExplode);
        const glm::vec3 cap(-0.3f * B * E, D.CoverTop, BoreZ.front() - 0.45f * B);
        Out.Cylinder(cap, cap + glm::vec3(0, 0.07f * B, 0), 0.13f * B, 20, 0.015f * B);
    }
};

}  // namespace

// Needs at least one edge and, for bank 0, at least one bore, because their first elements are
// read.
void BuildBank(ModelBuild& build, const BankInfo& bank, std::span<const float> edges, std::span<const float> boreZ) {
    MeshBuilder& out = build.Static;
    out.Transform = BankFrame(static_cast<float>(bank.Angle));
    out.Attr.Variation = 0.37f * static_cast<float>(bank.Index);
    const BankBuild part{build.Spec, build.D, bank, edges, boreZ, out, Seg(build.Detail, 28)};
    part.Block();
    part.Head();
    part.Camshafts();
    for (const float z : boreZ) build.Spec.Diesel ? part.Injector(z) : part.SparkPlug(z);
    part.Cover();
    part.TimingCase();
    // The crankcase and front drive add to the same builder in engine coordinates, so the bank's
    // frame must not stay set.
    out.Transform = glm::mat4(1);
}

}  // namespace Torvane::Visuals::EngineModelBuilder
