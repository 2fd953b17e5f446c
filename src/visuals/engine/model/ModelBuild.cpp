#include "visuals/engine/model/ModelBuild.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace Torvane::Visuals::EngineModelBuilder {

Dims::Dims(const EngineVisualSpec& s) {
    constexpr float CosTilt = 0.9781476f;
    const bool two = s.ValvesPerCylinder == 2;
    B = static_cast<float>(s.Bore);
    R = static_cast<float>(s.Radius);
    L = static_cast<float>(s.Rod);
    Deck = static_cast<float>(s.DeckHeight);
    BoreBottom = static_cast<float>(s.BoreBottom);
    BoreR = 0.5f * B;
    BlockW = (s.Architecture == EngineArchitecture::W ? 1.08f : 1.34f) * B;
    HeadW = 1.66f * B;
    SlabH = 0.4f * B;
    Gasket = 0.02f * B;
    SeatY = Deck + 2 * Gasket;
    ValveTilt = 12;
    IntakeX = (two ? 0.21f : 0.235f) * B;
    ExhaustX = (two ? 0.2f : 0.22f) * B;
    ValveZ = two ? 0 : 0.2f * B;
    IntakeHeadR = (two ? 0.2f : 0.175f) * B;
    ExhaustScale = two ? 0.84f : 0.86f;
    BucketTop = 0.86f * B;
    BucketH = 0.16f * B;
    CamBaseR = 0.2f * B;
    CamDist = BucketTop + CamBaseR;
    Lift = 0.1f * B;
    SpringBase = (SlabH + Gasket + Deck - SeatY) / CosTilt;
    SpringLength = Gasket + (BucketTop - BucketH - SpringBase);
    CamAxisY = SeatY + CamDist * CosTilt;
    CarrierTop = CamAxisY;
    CoverTop = CamAxisY + 2 * CamBaseR + 0.1f * B;
    WallT = 0.07f * B;
    PortY = Deck + Gasket + 0.24f * B;
    MainR = 0.29f * B;
    PinR = std::min(0.255f * B, 1.05f * R);
    WebT = 0.14f * B;
    PinHalf = 0.12f * B;
    CounterR = std::max(std::min(R + 0.34f * B, L - R - 0.34f * B), R + 0.12f * B);
}

int ModelBuild::BanksWithCylinders() const {
    return static_cast<int>(
        std::count_if(Banks.begin(), Banks.end(), [](const BankInfo& bank) { return !bank.Cylinders.empty(); }));
}

MeshBuilder ModelBuild::NewPart(int material) const {
    MeshBuilder part;
    part.Detail = Detail;
    part.Attr.Material = material;
    return part;
}

std::vector<ValveDef> ValveLayout(const EngineVisualSpec& spec, const Dims& d, const BankInfo& bank) {
    const int side = bank.ExhaustSide;
    std::vector<ValveDef> valves;
    const auto pair = [&](float z) {
        valves.push_back({static_cast<float>(-side) * d.IntakeX, z, true, -side});
        valves.push_back({static_cast<float>(side) * d.ExhaustX, z, false, side});
    };
    if (spec.ValvesPerCylinder == 2) {
        pair(0);
    } else {
        pair(-d.ValveZ);
        pair(d.ValveZ);
    }
    return valves;
}

float CamX(const Dims& d, float seatX, int tiltSign) {
    return seatX + d.CamDist * static_cast<float>(tiltSign) * std::sin(glm::radians(d.ValveTilt));
}

std::array<float, 2> CamXs(const Dims& d, const BankInfo& bank) {
    const int side = bank.ExhaustSide;
    return {CamX(d, static_cast<float>(-side) * d.IntakeX, -side), CamX(d, static_cast<float>(side) * d.ExhaustX, side)};
}

int NearestIndex(std::span<const glm::vec3> points, float z) {
    int best = 0;
    float distance = std::numeric_limits<float>::max();
    for (std::size_t i = 0; i < points.size(); ++i)
        if (std::fabs(points[i].z - z) < distance) {
            distance = std::fabs(points[i].z - z);
            best = static_cast<int>(i);
        }
    return best;
}

void SetPart(MeshBuilder& builder, int material, int cutGroup, PartFlags flags, const glm::vec3& explode, float occlusion,
             float heat) {
    builder.Attr = {material, cutGroup, flags, explode, occlusion, heat, builder.Attr.Variation};
}

void Hex(MeshBuilder& builder, const glm::vec3& at, float radius, float height, const glm::quat& rotation) {
    builder.Lathe(Hex(radius, height), at, rotation, 6, HexCrease);
}

void Band(MeshBuilder& builder, const Polygon2D::Outline& loop, float thickness, float z0, float z1) {
    const Polygon2D::Outline outer = Polygon2D::Offset(loop, thickness);
    for (std::size_t i = 0; i < loop.size(); ++i) {
        const std::size_t next = (i + 1) % loop.size();
        const glm::vec2 along = loop[next] - loop[i];
        const glm::vec3 n = Normalised(glm::vec3(along.y, -along.x, 0));
        const auto wall = [&](const Polygon2D::Outline& line, const glm::vec3& normal) {
            builder.Face({line[i], z0}, {line[next], z0}, {line[next], z1}, {line[i], z1}, normal);
        };
        wall(outer, n);
        wall(loop, -n);
        for (const auto& [z, side] : {std::pair(z0, -1.0f), {z1, 1.0f}})
            builder.Face({loop[i], z}, {loop[next], z}, {outer[next], z}, {outer[i], z}, {0, 0, side});
    }
}

Polygon2D::Outline BeltLoop(float crankRadius, const glm::vec2& other, float otherRadius, int otherPoints) {
    Polygon2D::Outline points;
    Polygon2D::AddCircle(points, {0, 0}, crankRadius, 48);
    Polygon2D::AddCircle(points, other, otherRadius, otherPoints);
    return Polygon2D::ConvexHull(points);
}

void HollowCylinder(MeshBuilder& builder, const glm::vec3& a, const glm::vec3& b, float radius, int segments, float chamfer,
                    float wall) {
    builder.Cylinder(a, b, radius, segments, chamfer);
    const glm::vec3 inwards = Normalised(b - a) * wall;
    builder.Cylinder(a + inwards, b - inwards, radius - wall, segments, std::max(0.0f, chamfer - wall / 2), true);
}

void Frame(MeshBuilder& builder, const glm::vec3& center, const glm::vec3& size, float sides, float ends, float bevel) {
    for (const float side : {-1.0f, 1.0f}) {
        builder.Box(center + glm::vec3(side * (size.x - sides) / 2, 0, 0), {sides, size.y, size.z}, bevel);
        builder.Box(center + glm::vec3(0, 0, side * (size.z - ends) / 2), {size.x - 2 * sides, size.y, ends}, bevel);
    }
}

}  // namespace Torvane::Visuals::EngineModelBuilder
