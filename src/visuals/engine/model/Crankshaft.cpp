/*
 * Builds the crankshaft, pulley and flywheel into the crank mesh, and the belt-driven unit beside
 * the engine into the static mesh. Throws works from front to back, alternating main journals,
 * webs and crankpins, with a cursor marking where the last web ended. BuildCrankshaft must follow
 * BuildCrankcase, because the pulley is placed from ZTimingFront. BuildFrontDrive comes last, as
 * it reads the ZPulley that Pulley stores as well as the crankcase's Xc.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "visuals/engine/model/ModelBuild.h"

namespace Torvane::Visuals::EngineModelBuilder {

namespace {

/// The crankshaft with its pulley and flywheel, at crank angle 0.
struct CrankBuild {
    ModelBuild& Build;
    MeshBuilder& Out = Build.Crank;
    const Dims& D = Build.D;
    float B = D.B;
    int Segments = Seg(Build.Detail, 28);

    void Part(int material, float explodeZ = 0) const {
        Out.Attr.Variation = 0;
        SetPart(Out, material, -1, PartFlags::None, {0, 0, explodeZ}, 0.9f, 0);
    }

    // Gives the pin's angle in radians at crank angle 0. A crank turn of FiringDegrees then brings
    // the pin to the cylinder's own Angle. A cylinder at Angle 0 that fires at 180 has its pin at
    // -Pi, straight down.
    static float PinAngle(const VisualCylinder& c) {
        return static_cast<float>(c.Angle - c.FiringDegrees * static_cast<double>(Pi) / 180);
    }
    // Angles count from +y towards +x, so 0 puts the pin at the top.
    glm::vec2 Pin(float angle) const { return D.R * glm::vec2(std::sin(angle), std::cos(angle)); }

    // Skips a length that is negative or close to zero, which happens when neighbouring webs touch
    // or overlap.
    void Journal(float z0, float z1, float radius) const {
        if (z1 - z0 < 1e-4f) return;
        Part(EngineMat::Polished);
        Out.Cylinder({0, 0, z0}, {0, 0, z1}, radius, Segments);
    }

    // The web is the convex hull of a hub, a boss around the pin and a counterweight arc.
    // AddCircle counts degrees from +x, where the pin stands at 90 - angle and its opposite at 270
    // - angle. The arc starts 62 degrees before that and spans 124, so a pin at the top gets an
    // arc from 208 to 332.
    void Web(float angle, float z0, float z1) const {
        Part(EngineMat::Forged);
        Polygon2D::Outline points;
        Polygon2D::AddCircle(points, {0, 0}, D.MainR + 0.1f * B, 20);
        Polygon2D::AddCircle(points, Pin(angle), D.PinR + 0.08f * B, 16);
        // The counterweight lies opposite the pin.
        Polygon2D::AddCircle(points, {0, 0}, D.CounterR, 18, 270 - glm::degrees(angle) - 62, 124);
        Out.Extrude(Polygon2D::ConvexHull(points), z0, z1, glm::mat4(1), 28, 0.014f * B);
    }

    // Joins two pins that stand at different angles without a journal between them.
    void FlyingWeb(float from, float to, float z) const {
        Part(EngineMat::Forged);
        Polygon2D::Outline points;
        for (const float angle : {from, to}) Polygon2D::AddCircle(points, Pin(angle), D.PinR + 0.06f * B, 14);
        Out.Extrude(Polygon2D::ConvexHull(points), z - 0.012f * B, z + 0.012f * B, glm::mat4(1), 28);
    }

    void Throws() const {
        constexpr float SharedPinDegrees = 3;
        float cursor = Build.ZFront - 0.02f * B;
        for (std::size_t station = 0; station < Build.Spec.StationZ.size(); ++station) {
            std::vector<VisualCylinder> row;
            for (const VisualCylinder& cylinder : Build.Spec.Cylinders)
                if (cylinder.Station == static_cast<int>(station)) row.push_back(cylinder);
            // The cursor stays where it is, so the next main journal runs on through an empty
            // station.
            if (row.empty()) continue;
            // Pins are laid from front to back. The stable sort keeps cylinders with equal Z in
            // the order of the spec.
            std::stable_sort(row.begin(), row.end(), [](const auto& a, const auto& b) { return a.Z < b.Z; });
            const auto z = [&](std::size_t i) { return static_cast<float>(row[i].Z); };
            const std::size_t last = row.size() - 1;

            const float front = z(0) - D.PinHalf;
            Journal(cursor, front - D.WebT, D.MainR);
            Web(PinAngle(row[0]), front - D.WebT, front);
            for (std::size_t i = 0; i <= last;) {
                // Gathers cylinders whose pins stand within 3 degrees into one long pin. The
                // remainder makes 359 and 1 count as 2 degrees apart, and firing angles 360 apart
                // as equal. The comparison is with the first of the group, so pins at 0, 2 and 4
                // do not merge into one.
                std::size_t j = i;
                while (j < last && std::fabs(std::remainder(glm::degrees(PinAngle(row[j + 1]) - PinAngle(row[i])), 360.0f)) <
                                       SharedPinDegrees)
                    ++j;
                // Where a group meets its neighbour, the pins stop 0.012 B short of the midpoint
                // to make room for the flying web, which is 0.024 B thick. With B = 1, PinHalf =
                // 0.2 and cylinders at 0 and 0.3, the first pin ends at 0.138 and the second
                // starts at 0.162.
                const float start = i > 0 ? std::max(z(i) - D.PinHalf, (z(i - 1) + z(i)) / 2 + 0.012f * B) : z(i) - D.PinHalf;
                const float end = j < last ? std::min(z(j) + D.PinHalf, (z(j) + z(j + 1)) / 2 - 0.012f * B) : z(j) + D.PinHalf;
                const glm::vec2 pin = Pin(PinAngle(row[i]));
                Part(EngineMat::Polished);
                // The small extension at both ends sinks the pin into the webs, so no seam shows.
                Out.Cylinder({pin, start - 0.005f * B}, {pin, end + 0.005f * B}, D.PinR, Segments);
                if (j < last) FlyingWeb(PinAngle(row[i]), PinAngle(row[j + 1]), (z(j) + z(j + 1)) / 2);
                i = j + 1;
            }
            const float rear = z(last) + D.PinHalf;
            Web(PinAngle(row[last]), rear, rear + D.WebT);
            cursor = rear + D.WebT;
        }
        Journal(cursor, Build.ZRear + 0.02f * B, D.MainR);
    }

    void Pulley() const {
        // Stored for BuildFrontDrive, which lines its own pulley and belt up with this one.
        const float z = Build.ZPulley = Build.ZTimingFront - 0.3f * B;
        Journal(z - 0.1f * B, Build.ZFront, 0.78f * D.MainR);
        Part(EngineMat::BlackOxide);
        Out.Extrude(Polygon2D::Gear(0.24f * B, 0.27f * B, 22), Build.ZFront - 0.2f * B, Build.ZFront - 0.12f * B, glm::mat4(1),
                    20);

        const float width = 0.28f * B, radius = 0.6f * B;
        // Points are radius and height. AboutX(90) turns height into z, so negative heights face
        // the front.
        std::vector<glm::vec2> profile{{0, -0.14f * B},
                                       {0.27f * B, -0.14f * B},
                                       {0.27f * B, -0.056f * B},
                                       {0.48f * B, -0.056f * B},
                                       {0.48f * B, -0.14f * B}};
        // Cuts six V grooves over the width from -0.14 B to 0.14 B. The bottom of a groove is at
        // 0.95 of the radius, halfway through its sixth, and flat lands 0.04 of the width remain
        // between grooves.
        for (int k = 0; k < 6; ++k) {
            const float a = -0.14f * B + static_cast<float>(k) * width / 6;
            profile.insert(
                profile.end(),
                {{radius, a + 0.02f * width}, {0.95f * radius, a + width / 12}, {radius, a + width / 6 - 0.02f * width}});
        }
        profile.insert(profile.end(),
                       {{0.48f * B, 0.14f * B}, {0.18f * B, 0.14f * B}, {0.132f * B, 0.1736f * B}, {0, 0.1736f * B}});
        constexpr float Explode = -1.9f;
        Part(EngineMat::Machined, Explode * B);
        Out.Lathe(profile, {0, 0, z}, AboutX(90), Segments + 8, 30);
        Part(EngineMat::Black, Explode * B);
        Out.Ring({0, 0, z - 0.52f * width}, {0, 0, z + 0.1f * width}, 0.48f * B, 0.62f * radius, Segments);
        Part(EngineMat::BlackOxide, Explode * B);
        Hex(Out, {0, 0, z - 0.14f * B}, 0.11f * B, 0.09f * B, AboutX(-90));
    }

    void Flywheel() const {
        const bool single = Build.Spec.Architecture == EngineArchitecture::Single;
        // With B = 1 and R = 0.5 a single gets a radius of 2.1 and other engines 1.45. The
        // profiles below are in units of f for radius and k for thickness until the loop scales
        // them.
        const float f = single ? std::max(2.1f * B, D.R + 1.6f * B) : std::max(1.3f * B, D.R + 0.95f * B);
        const float k = (single ? 0.34f : 0.15f) * B;
        const float start = Build.ZRear + 0.02f * B, z = start + (single ? 0.45f : 0.22f) * B;
        const float explode = 1.6f * B;
        Part(EngineMat::Polished, explode);
        Out.Cylinder({0, 0, start - 0.01f * B}, {0, 0, z}, 1.2f * D.MainR, Segments, 0.01f * B);
        std::vector<glm::vec2> profile;
        if (single)
            profile = {{0, 0},    {0.2f, 0},    {0.24f, 0.3f},  {0.78f, 0.3f},  {0.8f, -0.1f}, {1, -0.1f},
                       {1, 1.1f}, {0.8f, 1.1f}, {0.78f, 0.62f}, {0.24f, 0.62f}, {0.2f, 1.3f},  {0, 1.3f}};
        else
            profile = {{0, 0},        {0.95f, 0},    {1, 0.15f},    {1, 1},    {0.9f, 1},
                       {0.88f, 0.7f}, {0.35f, 0.7f}, {0.3f, 1.05f}, {0, 1.05f}};
        for (glm::vec2& p : profile) p *= glm::vec2(f, k);
        Out.Lathe(profile, {0, 0, z}, AboutX(90), Segments + 24, 30);
        if (!single) {
            Part(EngineMat::Forged, explode);
            Out.Extrude(Polygon2D::Gear(0.985f * f, 1.045f * f, 96), z + 0.15f * k, z + 0.75f * k, glm::mat4(1), 15);
        }
        Part(EngineMat::BlackOxide, explode);
        for (int i = 0; i < 8; ++i) {
            const float angle = static_cast<float>(i) * Pi / 4;
            // The factor 1.3 or 1.05 is the height of the hub in the matching profile, so the bolt
            // heads sit level with its rear face.
            Hex(Out, {0.22f * f * std::cos(angle), 0.22f * f * std::sin(angle), z + (single ? 1.3f : 1.05f) * k}, 0.055f * B,
                0.05f * B, AboutX(90));
        }
    }
};

}  // namespace

void BuildCrankshaft(ModelBuild& build) {
    const CrankBuild crank{build};
    crank.Throws();
    crank.Pulley();
    crank.Flywheel();
}

void BuildFrontDrive(ModelBuild& build) {
    if (build.Spec.Architecture == EngineArchitecture::Single) return;
    const Dims& d = build.D;
    const float b = d.B, z = build.ZPulley;
    MeshBuilder& out = build.Static;

    // Multiple banks place the unit at negative x; a single bank places it opposite the exhaust.
    const float side = build.Banks.size() > 1 ? -1.0f : -static_cast<float>(build.Banks[0].ExhaustSide);
    float lowest = std::numeric_limits<float>::max();
    for (const BankInfo& bank : build.Banks)
        for (const float s : {-1.0f, 1.0f}) lowest = std::min(lowest, bank.Local(s * 0.49f * d.HeadW, d.BoreBottom, 0).y);
    // The body's radius is 0.42 b, so it clears the crankcase wall by 0.08 b and the lowest timing
    // case corner by at least 0.05 b. With b = 1 and lowest = 0, y is -0.47; with lowest = 0.3 the
    // limit of -0.35 applies.
    const float x = side * (build.Xc + 0.5f * b), y = std::min(-0.35f * b, lowest - 0.47f * b);

    const auto part = [&](int material) { SetPart(out, material, -1, PartFlags::Accessory, {0, 0, -1.9f * b}, 0.9f, 0); };
    part(EngineMat::HeadAlloy);
    out.Cylinder({x, y, z + 0.12f * b}, {x, y, z + b}, 0.42f * b, 28, 0.05f * b);
    part(EngineMat::BlackOxide);
    for (int i = 0; i < 12; ++i) {
        const float angle = static_cast<float>(i) * Pi / 6;
        out.Box({x + 0.42f * b * std::cos(angle), y + 0.42f * b * std::sin(angle), z + 0.2f * b},
                {0.04f * b, 0.04f * b, 0.1f * b}, 0, AboutZ(angle));
    }
    part(EngineMat::Machined);
    out.Cylinder({x, y, z - 0.14f * b}, {x, y, z + 0.14f * b}, 0.2f * b, 24, 0.03f * b);
    part(EngineMat::Belt);
    // The loop radii are 0.01 b larger than the pulleys' 0.6 b and 0.2 b, which keeps the belt
    // from coinciding with their surfaces.
    Band(out, BeltLoop(0.61f * b, {x, y}, 0.21f * b, 24), 0.045f * b, z - 0.12f * b, z + 0.12f * b);
}

}  // namespace Torvane::Visuals::EngineModelBuilder
