/*
 * Builds the crankcase, oil pan, oil filter and timing cover into the static mesh, and works out
 * the outline that later builders rely on. BuildCrankcase first collects the lower corners of the
 * banks' blocks, then Upright or Lying shapes the housing around them and the crank's sweep. Those
 * two store Xc, YRail and CrankcaseTop in the shared ModelBuild and the pan's half width in
 * CrankcaseBuild, so the pan, filter and timing cover must come after them. MainJournalZ gives the
 * bearing positions along the crank.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

namespace {

/// Crankcase, oil pan and timing cover under construction.
struct CrankcaseBuild {
    // The members below are initialised from Build in declaration order, so ZFront, ZRear and the
    // dimensions must be final before this object is created.
    ModelBuild& Build;
    MeshBuilder& Out = Build.Static;
    const Dims& D = Build.D;
    float B = D.B;
    int Segments = Seg(Build.Detail, 28);
    float Z0 = Build.ZFront - 0.02f * B, Z1 = Build.ZRear + 0.02f * B;
    // ZF and ZR are the inner faces of the end plates, which are 0.12 B thick.
    float ZF = Z0 + 0.12f * B, ZR = Z1 - 0.12f * B;
    float Length = Z1 - Z0, Middle = (Z0 + Z1) / 2;
    /// The lower corners of each bank's block.
    std::vector<glm::vec2> Corners;
    // FindCorners lowers this to the lowest bore mouth. Upright reads it, so FindCorners has to
    // run first.
    float BoreY = std::numeric_limits<float>::max();
    /// Half width and middle of the pan.
    float PanHalf = 0, PanX = 0;

    void Part(int material, int group, float occlusion, const glm::vec3& explode = {}) const {
        SetPart(Out, material, group, PartFlags::Casing, explode, occlusion, 0);
    }
    void Casting(float occlusion = 0.8f) const { Part(EngineMat::Block, Build.CrankGroup, occlusion); }
    int FrontGroup() const { return Build.FrontGroup >= 0 ? Build.FrontGroup : Build.CrankGroup; }

    // Adds two corners for a bank with cylinders and skips empty banks, so the housing does not
    // stretch towards a block that holds nothing.
    void FindCorners() {
        for (const BankInfo& bank : Build.Banks) {
            if (bank.Cylinders.empty()) continue;
            for (const float s : Sides) {
                Corners.push_back(bank.Local(s * D.BlockW / 2, D.BoreBottom, 0));
                BoreY = std::min(BoreY, bank.Local(s * D.BoreR, D.BoreBottom, 0).y);
            }
        }
    }

    std::vector<float> InnerJournals() const {
        const std::vector<float> all = MainJournalZ(Build);
        // MainJournalZ returns at least the front and rear journals, so cutting off both ends is
        // valid even with a single station, which leaves no inner journal.
        std::vector<float> journals(all.begin() + 1, all.end() - 1);
        // Drops journals that would fall inside the end plates. The negated form also removes a
        // NaN position.
        std::erase_if(journals, [&](float z) { return !(z > ZF && z < ZR); });
        return journals;
    }

    // The points are taken by value because the block corners are added to them. Their order does
    // not matter, as the convex hull sorts out the outline. The front plate goes into the front
    // group so that it can be handled apart from the rear one.
    void EndPlates(Polygon2D::Outline points) const {
        points.insert(points.end(), Corners.begin(), Corners.end());
        const Polygon2D::Outline outline = Polygon2D::ConvexHull(points);
        Part(EngineMat::Block, FrontGroup(), 0.8f);
        Out.Extrude(outline, Z0, ZF, glm::mat4(1), 20, 0.015f * B);
        Casting();
        Out.Extrude(outline, ZR, Z1, glm::mat4(1), 20, 0.015f * B);
    }

    void Rail(float x, float half) const {
        Frame(Out, {x, Build.YRail + 0.03f * B, Middle}, {2 * half + 0.14f * B, 0.07f * B, Length + 0.06f * B}, 0.2f * B,
              0.15f * B, 0.02f * B);
    }

    void Upright() {
        float reach = 0;
        for (const glm::vec2& corner : Corners) reach = std::max(reach, std::fabs(corner.x));
        // The walls must reach the outermost block corner and clear both the crank throw and the
        // counterweights. With B = 1, reach = 0.6, R = 0.5 and CounterR = 0.8 the candidates are
        // 0.6, 1.0 and 0.96, so xc is 1.0. As the walls are 0.12 B thick, the last term leaves the
        // counterweight 0.04 B of room.
        const float xc = Build.Xc = std::max({reach, 0.5f * B + D.R, 0.16f * B + D.CounterR});
        const float rail = Build.YRail = -(0.14f * B + D.CounterR);
        // How high each side wall reaches: up to the outermost block on its side.
        float tops[2] = {BoreY, BoreY};
        // The tolerance lets both sides match when the block is symmetric. A side without an
        // outermost corner keeps BoreY. Index 0 is the left side and 1 the right, as in Sides.
        for (const glm::vec2& corner : Corners)
            if (std::fabs(corner.x) >= reach - 0.001f) tops[corner.x > 0] = corner.y;

        Casting();
        for (int side = 0; side < 2; ++side) {
            const float s = Sides[side], top = tops[side];
            Out.Box({s * (xc - 0.06f * B), (top + rail) / 2, Middle}, {0.12f * B, top - rail + 0.04f * B, Length}, 0.02f * B);
            // Finds how far out the block reaches at the height of the wall top. If the wall
            // stands more than 0.04 B beyond it, a ledge closes the gap: with xc = 1.0 and inner =
            // 0.6 it is 0.4 wide and centred at 0.8.
            float inner = 0;
            for (const glm::vec2& corner : Corners)
                if (corner.x * s > 0 && std::fabs(corner.y - top) < 0.001f) inner = std::max(inner, std::fabs(corner.x));
            if (xc - inner > 0.04f * B)
                Out.Box({s * (xc + inner) / 2, top - 0.04f * B, Middle}, {xc - inner, 0.1f * B, Length}, 0.015f * B);
        }
        if (Build.BanksWithCylinders() > 1) Valley();
        Casting();
        Rail(0, xc);
        EndPlates({{-xc, rail}, {xc, rail}, {-xc, tops[0]}, {xc, tops[1]}});
        Build.CrankcaseTop = std::max(tops[0], tops[1]);

        // The bulkheads stay 0.06 B below the bores where they can, but the outer max comes last:
        // it keeps 0.09 B of metal above the bearing hole, whose radius is MainR + 0.03 B.
        const float top = std::max(std::min(BoreY - 0.06f * B, D.MainR + D.CounterR), 0.12f * B + D.MainR), y = (rail + top) / 2;
        for (const float z : InnerJournals()) {
            Casting(0.7f);
            // The plate is centred at y, so the hole is shifted by -y to bring it back onto the
            // crank axis.
            Out.PlateWithHole(Trs({0, y, z}), xc - 0.12f * B, (top - rail) / 2, 0.13f * B, {0, -y}, D.MainR + 0.03f * B,
                              Segments);
            Part(EngineMat::BlackOxide, Build.CrankGroup, 0.7f);
            for (const float s : Sides)
                Hex(Out, {s * (0.17f * B + D.MainR), rail + 0.07f * B, z}, 0.07f * B, 0.07f * B, AboutX(180));
            Part(EngineMat::Bronze, Build.CrankGroup, 0.7f);
            Out.Ring({0, 0, z - 0.06f * B}, {0, 0, z + 0.06f * B}, D.MainR + 0.03f * B, D.MainR + 0.008f * B, 24);
        }
        PanHalf = xc;
    }

    void Valley() const {
        std::vector<const BankInfo*> banks;
        for (const BankInfo& bank : Build.Banks)
            if (!bank.Cylinders.empty()) banks.push_back(&bank);
        float lowest = std::numeric_limits<float>::max();
        for (std::size_t i = 0; i + 1 < banks.size(); ++i)
            lowest = std::min(lowest, banks[i]->Local(D.BlockW / 2, D.BoreBottom, 0).y);
        // The plane lies 0.3 B below the lowest corner found. The group must be pushed before Part
        // is called, since its index is the new size minus one.
        auto& groups = Build.Model.CutGroups;
        groups.push_back({.Name = "valley", .Normal = {0, 1, 0}, .PointOnPlane = {0, lowest - 0.3f * B, 0}});
        Part(EngineMat::Block, static_cast<int>(groups.size()) - 1, 0.8f);
        for (std::size_t i = 0; i + 1 < banks.size(); ++i) {
            // Joins the right corner of one block to the left corner of the next, so the banks
            // must be listed from left to right. The box overlaps both corners by 0.1 B.
            const glm::vec3 p = banks[i]->Local(D.BlockW / 2, D.BoreBottom, 0),
                            q = banks[i + 1]->Local(-D.BlockW / 2, D.BoreBottom, 0);
            Out.Box({(p.x + q.x) / 2, (p.y + q.y) / 2 - 0.02f * B, Middle}, {glm::length(p - q) + 0.2f * B, 0.22f * B, Length},
                    0.02f * B, AboutZ(std::atan2(q.y - p.y, q.x - p.x)));
        }
    }

    void Lying() {
        const float h = std::max(0.16f * B + D.CounterR, 0.12f * B + D.BlockW / 2);
        bool open[2] = {};
        for (const BankInfo& bank : Build.Banks)
            if (!bank.Cylinders.empty()) open[bank.Direction.x > 0] = true;
        const float closed = std::max(0.2f * B + D.CounterR, 0.9f * B);
        // A side with a bank ends at the bottom of the bores; a side without one needs room only
        // for the crank. With B = 1, CounterR = 0.8, BoreBottom = 1.2 and a bank on the right,
        // left is 1.0 and right 1.2, so the housing is centred at x = 0.1 with a half width of
        // 1.1.
        const float left = open[0] ? D.BoreBottom : closed, right = open[1] ? D.BoreBottom : closed;
        Build.Xc = std::max(left, right);
        Build.YRail = -h;
        Build.CrankcaseTop = h;
        const float x = (right - left) / 2, half = (left + right) / 2;

        Casting();
        Out.Box({x, h - 0.065f * B, Middle}, {left + right + 0.1f * B, 0.13f * B, Length}, 0.025f * B);
        for (int side = 0; side < 2; ++side) {
            const float s = Sides[side], wall = (side ? right : -left) - s * 0.065f * B;
            if (!open[side]) {
                Out.Box({wall, 0, Middle}, {0.13f * B, 2 * h, Length}, 0.02f * B);
                continue;
            }
            // On an open side the wall is split into strips above and below the block, both
            // overlapping it by 0.05 B. The lower limit on h keeps them at least 0.17 B high.
            const float piece = h - D.BlockW / 2 + 0.05f * B;
            for (const float t : Sides) Out.Box({wall, t * (h - piece / 2), Middle}, {0.13f * B, piece, Length}, 0.015f * B);
        }
        EndPlates({{-left, -h}, {right, -h}, {right, h}, {-left, h}});
        Rail(x, half);
        Casting(0.7f);
        for (const float z : InnerJournals())
            Out.PlateWithHole(Trs({x, 0, z}), half - 0.13f * B, h - 0.13f * B, 0.13f * B, {-x, 0}, D.MainR + 0.03f * B, Segments);
        PanHalf = half;
        PanX = x;
    }

    // Hangs from the rail and stores its lowest level in Build.YPanBottom. It needs YRail, PanHalf
    // and PanX, so the housing must be built before it.
    void OilPan() const {
        const glm::vec3 explode(0, -1.3f * B, 0);
        Part(EngineMat::HeadAlloy, Build.CrankGroup, 0.85f, explode);
        const float depth = 0.75f * B + 0.3f * D.R, rail = Build.YRail, w = PanHalf, x = PanX;
        const float bottom = Build.YPanBottom = rail - depth;
        const float front = Z0 + 0.05f * B, rear = Z1 - 0.05f * B, length = rear - front, middle = (front + rear) / 2;
        Frame(Out, {x, rail - 0.03f * B, middle}, {2 * w + 0.16f * B, 0.06f * B, length + 0.1f * B}, 0.16f * B, 0.14f * B,
              0.02f * B);
        for (const float s : Sides)
            Out.Box({x + s * (w - 0.04f * B), rail - depth / 2, middle}, {0.08f * B, depth, length}, 0.02f * B,
                    AboutZ(-s * glm::radians(4.0f)));
        for (const float z : {front + 0.04f * B, rear - 0.04f * B})
            Out.Box({x, rail - depth / 2, z}, {2 * w - 0.07f * B, depth, 0.08f * B}, 0.02f * B);
        Out.Box({x, bottom + 0.04f * B, middle}, {2 * w - 0.1f * B, 0.08f * B, length}, 0.03f * B);
        for (float z = front + 0.25f * B; z < rear - 0.2f * B; z += 0.32f * B)
            Out.Box({x, bottom - 0.04f * B, z}, {1.64f * w, 0.08f * B, 0.06f * B}, 0.015f * B);
        Part(EngineMat::BlackOxide, Build.CrankGroup, 0.85f, explode);
        Hex(Out, {x + w / 2, bottom - 0.07f * B, rear - 0.5f * B}, 0.09f * B, 0.07f * B);
    }

    void OilFilter() const {
        // A single bank puts the filter opposite its exhaust; several banks put it at the negative
        // x side, as BuildFrontDrive does with its unit.
        const float side = -static_cast<float>(Build.Banks.size() == 1 ? Build.Banks[0].ExhaustSide : 1),
                    z = Build.ZRear - 0.8f * B;
        SetPart(Out, EngineMat::AccentAnodized, Build.CrankGroup, PartFlags::Accessory, {}, 0.85f, 0);
        Out.Cylinder({side * (Build.Xc - 0.04f * B), Build.YRail + 0.38f * B, z},
                     {side * (Build.Xc + 0.45f * B), Build.YRail + 0.28f * B, z}, 0.26f * B, 24, 0.04f * B);
    }

    void TimingCover() const {
        // Although const, this method stores ZTimingFront through the Build reference, and the
        // crank pulley is placed from it.
        const float rail = Build.YRail, face = Build.ZTimingFront = Build.ZFront - 0.3f * B;
        const float half = Build.Horizontal ? 0.8f * Build.Xc : std::min(Build.Xc, 0.25f * B + D.CounterR);
        const float top = Build.Horizontal ? Build.CrankcaseTop : std::min(Build.CrankcaseTop, D.MainR + 0.9f * D.CounterR);
        const auto part = [&](int material) { Part(material, FrontGroup(), 0.9f, {0, 0, -1.5f * B}); };
        part(EngineMat::HeadAlloy);
        Out.Box({0, (top + rail) / 2, (Build.ZFront + face) / 2}, {2 * half, top - rail, 0.3f * B}, 0.07f * B);
        Out.Cylinder({0, 0, face - 0.08f * B}, {0, 0, face + 0.02f * B}, D.MainR + 0.22f * B, Segments, 0.03f * B);
        part(EngineMat::BlackOxide);
        for (int i = 0; i < 10; ++i)
            for (const float s : Sides)
                Hex(Out, {s * (half - 0.12f * B), rail + 0.1f * B + static_cast<float>(i) / 9 * (top - rail - 0.2f * B), face},
                    0.04f * B, 0.035f * B, AboutX(-90));
        part(EngineMat::Machined);
        // The hole of 0.82 MainR leaves a small gap around the crank's nose, which has a radius of
        // 0.78 MainR.
        Out.Ring({0, 0, face - 0.12f * B}, {0, 0, face - 0.06f * B}, D.MainR + 0.1f * B, 0.82f * D.MainR, 28);
    }
};

}  // namespace

// Places one journal 0.1 B inside either end and one midway between neighbouring stations. With B
// = 1, stations at 0, 1 and 2 and ends at -0.6 and 2.6, the result is -0.5, 0.5, 1.5 and 2.5.
std::vector<float> MainJournalZ(const ModelBuild& build) {
    const std::vector<double>& stations = build.Spec.StationZ;
    std::vector<float> journals{build.ZFront + 0.1f * build.D.B};
    for (std::size_t i = 1; i < stations.size(); ++i) journals.push_back(static_cast<float>((stations[i - 1] + stations[i]) / 2));
    journals.push_back(build.ZRear - 0.1f * build.D.B);
    return journals;
}

void BuildCrankcase(ModelBuild& build) {
    CrankcaseBuild crankcase{build};
    // The plane sits just behind the front end plate, so the whole plate lies on one side of it.
    build.Model.CutGroups[static_cast<std::size_t>(build.FrontGroup)].PointOnPlane = {0, 0, crankcase.ZF + 0.01f * build.D.B};
    crankcase.FindCorners();
    if (build.Horizontal)
        crankcase.Lying();
    else
        crankcase.Upright();
    crankcase.OilPan();
    if (!build.Horizontal) crankcase.OilFilter();
    crankcase.TimingCover();
}

}  // namespace Torvane::Visuals::EngineModelBuilder
