#include <algorithm>
#include <cmath>

#include "visuals/engine/model/EngineKinematics.h"
#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

void RingPrism(MeshBuilder& out, const Polygon2D::Outline& inner, const Polygon2D::Outline& outer, float z0, float z1,
               int innerMaterial, int outerMaterial) {
    const float winding = Polygon2D::SignedArea(outer) >= 0 ? 1.0f : -1.0f;
    for (std::size_t i = 0; i < outer.size(); ++i) {
        const std::size_t next = (i + 1) % outer.size();
        const auto wall = [&](const Polygon2D::Outline& line, float side) {
            const glm::vec2 along = line[next] - line[i];
            out.Face({line[i], z0}, {line[next], z0}, {line[next], z1}, {line[i], z1},
                     side * winding * Normalised(glm::vec3(along.y, -along.x, 0)));
        };
        out.Attr.Material = outerMaterial;
        wall(outer, 1);
        for (const auto& [z, side] : {std::pair(z0, -1.0f), {z1, 1.0f}})
            out.Face({inner[i], z}, {outer[i], z}, {outer[next], z}, {inner[next], z}, {0, 0, side});
        out.Attr.Material = innerMaterial;
        wall(inner, -1);
    }
    out.Attr.Material = outerMaterial;
}

namespace {

/// Housings, plates and shaft of a rotary engine.
struct RotaryBuild {
    ModelBuild& Build;
    MeshBuilder& Out = Build.Static;
    const EngineVisualSpec& Spec = Build.Spec;
    float B = Build.D.B;
    float R = static_cast<float>(RotorRadius(Spec)), E = static_cast<float>(Spec.Eccentricity),
          W = static_cast<float>(RotorDepth(Spec));
    float Spacing = static_cast<float>(Spec.StationSpacing);
    float Housing = 1.13f * W, HalfPlate = (Spacing - Housing) / 2;
    int Points = Seg(Build.Detail, 120);
    Polygon2D::Outline Inner, Outer;

    float Spread(float z) const { return 0.5f * Build.Model.RotorExplodeSpread * z; }
    void Part(int material, const glm::vec3& explode) const {
        SetPart(Out, material, 0, PartFlags::Casing, explode, 0.92f, Out.Attr.Heat);
    }
    const glm::vec2& OnRim(int part, int parts, int shift = 0) const {
        return Outer[static_cast<std::size_t>((part * Points / parts + shift) % Points)];
    }

    void Outlines() {
        for (int j = 0; j < Points; ++j) {
            const double angle = j * Tau / Points;
            const auto in = EngineKinematics::RotaryHousingPoint(angle, static_cast<double>(R), static_cast<double>(E));
            const auto out =
                EngineKinematics::RotaryHousingPoint(angle, 1.3 * static_cast<double>(R), 0.6 * static_cast<double>(E));
            Inner.push_back(1.006f * glm::vec2(in.X, in.Y));
            Outer.push_back(glm::vec2(out.X, out.Y));
        }
    }

    void RotorHousing(float z) const {
        const glm::vec3 explode(0, 0, Spread(z));
        Part(EngineMat::HeadAlloy, explode);
        RingPrism(Out, Inner, Outer, z - Housing / 2 + 0.006f * B, z + Housing / 2 - 0.006f * B, EngineMat::Polished,
                  EngineMat::HeadAlloy);
        for (int k = 0; k < 16; ++k) {
            const glm::vec2 p = OnRim(k, 16), u = Normalised(p);
            Out.Box({p + 0.04f * B * u, z}, {0.1f * B, 0.1f * B, Housing + 0.9f * (Spacing - Housing)}, 0.02f * B,
                    AboutZ(std::atan2(u.y, u.x)));
        }
        for (const float y : {-0.2f * R, 0.2f * R}) {
            const auto at = [&](float x) { return glm::vec3(-1.3f * R - x * B, y, z); };
            Part(EngineMat::Polished, explode);
            Out.Cylinder({-(R - E) + 0.02f * B, y, z}, at(0), 0.045f * B, 10);
            Part(EngineMat::BlackOxide, explode);
            Hex(Out, at(0.02f), 0.085f * B, 0.08f * B, AboutZ(Pi / 2));
            Part(EngineMat::Ceramic, explode);
            Out.Cylinder(at(0.1f), at(0.38f), 0.05f * B, 12, 0.01f * B);
            Part(EngineMat::Black, explode);
            Out.Box(at(0.52f), {0.3f * B, 0.16f * B, 0.24f * B}, 0.03f * B);
        }
    }

    // Between the rotors and at both ends, with a fixed gear on each face that a rotor turns against.
    void Plate(float z, bool first, bool last) const {
        const glm::vec3 explode(0, 0, Spread(z));
        Polygon2D::Outline hole;
        for (const glm::vec2& p : Outer) hole.push_back(0.3f * R * Normalised(p));
        Part(EngineMat::Block, explode);
        RingPrism(Out, hole, Outer, z - HalfPlate, z + HalfPlate, EngineMat::Block, EngineMat::Block);
        Part(EngineMat::Forged, explode);
        for (const float s : Sides) {
            if ((s < 0 && first) || (s > 0 && last)) continue;
            const float face = z + s * HalfPlate, end = face + s * 0.05f * B;
            Out.Extrude(Polygon2D::Gear(0.34f * R, 0.38f * R, 24), std::min(face, end), std::max(face, end), glm::mat4(1), 20);
        }
        if (!first && !last) return;
        Part(EngineMat::BlackOxide, explode);
        for (int k = 0; k < 12; ++k)
            Hex(Out, {0.92f * OnRim(k, 12, Points / 24), first ? z - HalfPlate : z + HalfPlate}, 0.06f * B, 0.06f * B,
                AboutX(first ? -90 : 90));
    }

    void Shaft() const {
        MeshBuilder& crank = Build.Crank;
        const auto part = [&](int material, float explodeZ) {
            SetPart(crank, material, -1, PartFlags::None, {0, 0, explodeZ}, 0.9f, crank.Attr.Heat);
        };
        const float front = Build.ZFront, rear = Build.ZRear;
        part(EngineMat::Polished, 0);
        crank.Cylinder({0, 0, front - 0.9f * B}, {0, 0, rear + 0.25f * B}, 0.2f * R, 24, 0.01f * B);
        for (const VisualCylinder& rotor : Spec.Cylinders) {
            const float z = static_cast<float>(rotor.Z), angle = -glm::radians(static_cast<float>(rotor.FiringDegrees));
            const glm::vec2 at = E * glm::vec2(std::cos(angle), std::sin(angle));
            part(EngineMat::Forged, Spread(z));
            crank.Cylinder({at, z - 0.46f * W}, {at, z + 0.46f * W}, 0.27f * R + E, 40, 0.01f * B);
        }
        const float pulley = Build.ZPulley = front - 0.55f * B;
        Build.ZTimingFront = front - 0.1f * B;
        part(EngineMat::Machined, -1.4f * B);
        crank.Cylinder({0, 0, pulley - 0.14f * B}, {0, 0, pulley + 0.14f * B}, 0.36f * B, 36, 0.03f * B);
        part(EngineMat::Black, -1.4f * B);
        crank.Ring({0, 0, pulley - 0.15f * B}, {0, 0, pulley + 0.05f * B}, 0.28f * B, 0.2f * B, 32);

        const float m = 1.35f * R;
        const glm::vec2 flywheel[] = {{0, 0},         {0.95f * m, 0},         {m, 0.03f * B},
                                      {m, 0.16f * B}, {0.35f * m, 0.16f * B}, {0.3f * m, 0.22f * B},
                                      {0, 0.22f * B}};
        part(EngineMat::Polished, 1.4f * B);
        crank.Lathe(flywheel, {0, 0, rear + 0.25f * B}, AboutX(90), 72, 30);
        part(EngineMat::Forged, 1.4f * B);
        crank.Extrude(Polygon2D::Gear(0.985f * m, 1.04f * m, 96), rear + 0.28f * B, rear + 0.38f * B, glm::mat4(1), 15);
    }

    // The axis along z, corners at 0°, 120° and 240°.
    MeshBuilder Rotor() const {
        MeshBuilder out = Build.NewPart(EngineMat::Forged);
        Polygon2D::Outline outline = Polygon2D::Rotor(0.985f * R, 0.105f * R, 16);
        out.Extrude(Polygon2D::EnsureCounterClockwise(outline), -W / 2, W / 2, glm::mat4(1), 25, 0.01f * B);
        for (int k = 0; k < 3; ++k) {
            const float corner = StepAngle(k, 3), flank = corner + Pi / 3, middle = (0.4925f + 0.105f + 0.004f) * R;
            out.Attr.Material = EngineMat::Black;
            out.Box({middle * std::cos(flank), middle * std::sin(flank), 0}, {0.012f * R, 0.42f * R, 0.55f * W}, 0.004f * R,
                    AboutZ(flank));
            out.Attr.Material = EngineMat::RingSteel;
            out.Box({0.975f * R * std::cos(corner), 0.975f * R * std::sin(corner), 0}, {0.06f * R, 0.05f * R, 1.01f * W},
                    0.004f * R, AboutZ(corner));
        }
        out.Attr.Material = EngineMat::Bronze;
        for (const float s : Sides) out.Ring({0, 0, s * W / 2}, {0, 0, s * (W / 2 + 0.012f * R)}, 0.46f * R, 0.38f * R, 36);
        return out;
    }
};

}  // namespace

void BuildRotary(ModelBuild& build) {
    EngineModel& model = build.Model;
    model.RotorExplodeSpread = 1.1f;
    // Only the housings open.
    build.CrankGroup = -1;
    for (const VisualCylinder& rotor : build.Spec.Cylinders) model.RotorZ.push_back(static_cast<float>(rotor.Z));
    const std::vector<float>& z = model.RotorZ;

    RotaryBuild rotary{build};
    const float half = rotary.Spacing / 2, b = rotary.B;
    build.ZFront = z.front() - half - rotary.HalfPlate;
    build.ZRear = z.back() + half + rotary.HalfPlate;
    model.CutGroups = {{.Name = "housings",
                        .Normal = {0, 0, -1},
                        .PointOnPlane = {0, 0, z.front()},
                        .AltPoint = {0, 0, z.back()},
                        .HasAltPoint = true}};

    rotary.Outlines();
    for (const float at : z) rotary.RotorHousing(at);
    for (std::size_t j = 0; j <= z.size(); ++j)
        rotary.Plate(j == 0 ? z.front() - half : j == z.size() ? z.back() + half : (z[j - 1] + z[j]) / 2, j == 0, j == z.size());
    for (const glm::vec2& p : rotary.Outer) {
        build.Xc = std::max(build.Xc, std::fabs(p.x));
        build.YRail = std::min(build.YRail, p.y);
    }
    build.CrankcaseTop = -build.YRail;
    rotary.Part(EngineMat::HeadAlloy, {0, -1.2f * b, 0});
    build.Static.HollowBox({0, build.YRail - 0.3f * b, (build.ZFront + build.ZRear) / 2},
                           {1.3f * build.Xc, 0.7f * b, build.ZRear - build.ZFront - 0.1f * b}, 0.06f * b, 0.08f * b);
    rotary.Shaft();

    model.Rotors = std::make_unique<PartBatch>("Rotors", rotary.Rotor().ToMesh("Rotor"), build.Spec.CylinderCount());
    model.RotaryFlameAnchor = {rotary.E - 0.99f * rotary.R, 0};
    for (const VisualCylinder& rotor : build.Spec.Cylinders)
        model.Cylinders.push_back(
            {.Spec = rotor, .AxisDirection = {-1, 0, 0}, .Explode = {0, 0, rotary.Spread(static_cast<float>(rotor.Z))}});
}

}  // namespace Torvane::Visuals::EngineModelBuilder
