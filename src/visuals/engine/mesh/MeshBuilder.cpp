#include "visuals/engine/mesh/MeshBuilder.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <glm/common.hpp>
#include <unordered_map>

#include "base/Rounding.h"
#include "visuals/kit/Vectors.h"

namespace Torvane::Visuals {

namespace {

// The face's own plane gives the texture its scale: coordinates are lengths.
glm::vec2 Planar(const glm::vec3& p, const glm::vec3& n) {
    const glm::vec3 a = glm::abs(n);
    if (a.x > a.y && a.x > a.z) return {p.z, p.y};
    if (a.y > a.z) return {p.x, p.z};
    return {p.x, p.y};
}

// Spreads what differs in a few bits over all of them.
std::uint64_t Mixed(std::uint64_t value) {
    value *= 0x9E3779B97F4A7C15;
    return (value ^ value >> 32) * 0x9E3779B97F4A7C15;
}

// Room for moving parts, so that culling never takes one away.
void Grow(Platform::Mesh& mesh) { mesh.Bounds.Extents += 0.3f * glm::length(mesh.Bounds.Extents * 2.0f); }

}  // namespace

glm::mat4 Trs(const glm::vec3& translation, const glm::quat& rotation, const glm::vec3& scale) {
    const glm::mat3 turn = glm::mat3_cast(rotation);
    return {glm::vec4(turn[0] * scale.x, 0), glm::vec4(turn[1] * scale.y, 0), glm::vec4(turn[2] * scale.z, 0),
            glm::vec4(translation, 1)};
}

glm::quat RotationFromUp(const glm::vec3& direction) {
    if (direction.y < -0.999999f) return {0, 0, 0, 1};
    return glm::normalize(glm::quat(1 + direction.y, direction.z, 0, -direction.x));
}

MeshBuilder::MeshBuilder() {
    _vertices.reserve(4096);
    _indices.reserve(8192);
}

int MeshBuilder::Segments(float baseCount) const {
    return std::max(6, 2 * static_cast<int>(RoundHalfEven(Detail * baseCount * 0.5f)));
}

int MeshBuilder::Sides(float radius, int wanted) const {
    const float tolerance = Tolerance();
    if (tolerance <= 0 || wanted <= 6) return wanted;
    if (radius <= 2 * tolerance) return 6;
    return std::clamp(2 * static_cast<int>(std::ceil(Pi / std::acos(1 - tolerance / radius) / 2)), 6, wanted);
}

int MeshBuilder::Vertex(const glm::vec3& p, const glm::vec3& n, const glm::vec2& uv) {
    const glm::vec3 turned = glm::mat3(Transform) * n;
    const glm::vec3 normal = glm::dot(turned, turned) <= 1e-12f ? Up : Normalised(turned);
    _vertices.push_back({glm::vec3(Transform * glm::vec4(p, 1)), normal, glm::vec4(Attr.Occlusion, Attr.Heat, Attr.Variation, 1),
                         uv, glm::vec4(Attr.Material, Attr.CutGroup, static_cast<float>(Attr.Flags), 0),
                         glm::vec4(Attr.Explode, 0)});
    return VertexCount() - 1;
}

void MeshBuilder::Triangle(int a, int b, int c) {
    for (const int index : {a, b, c}) _indices.push_back(static_cast<std::uint32_t>(index));
}

void MeshBuilder::Quad(int a, int b, int c, int d) {
    Triangle(a, b, c);
    Triangle(a, c, d);
}

void MeshBuilder::OrientedTriangle(int a, int b, int c, const glm::vec3& localNormal) {
    const glm::vec3 facing = glm::cross(PositionOf(b) - PositionOf(a), PositionOf(c) - PositionOf(a));
    if (glm::dot(facing, glm::mat3(Transform) * localNormal) >= 0)
        Triangle(a, b, c);
    else
        Triangle(a, c, b);
}

void MeshBuilder::OrientedQuad(int a, int b, int c, int d, const glm::vec3& localNormal) {
    glm::vec3 facing = glm::cross(PositionOf(b) - PositionOf(a), PositionOf(c) - PositionOf(a));
    if (glm::dot(facing, facing) < 1e-16f) facing = glm::cross(PositionOf(c) - PositionOf(a), PositionOf(d) - PositionOf(a));
    if (glm::dot(facing, glm::mat3(Transform) * localNormal) >= 0)
        Quad(a, b, c, d);
    else
        Quad(a, d, c, b);
}

void MeshBuilder::OrientedQuadWorld(int a, int b, int c, int d, const glm::vec3& worldNormal) {
    const glm::vec3 facing = glm::cross(PositionOf(b) - PositionOf(a), PositionOf(c) - PositionOf(a));
    if (glm::dot(facing, worldNormal) >= 0)
        Quad(a, b, c, d);
    else
        Quad(a, d, c, b);
}

void MeshBuilder::Face(const glm::vec3& p0, const glm::vec3& p1, const glm::vec3& p2, const glm::vec3& p3, const glm::vec3& n,
                       bool inverted) {
    const glm::vec3 normal = inverted ? -n : n;
    const int first = VertexCount();
    for (const glm::vec3* p : {&p0, &p1, &p2, &p3}) Vertex(*p, normal, Planar(*p, n));
    if (glm::dot(glm::cross(p1 - p0, p2 - p0), normal) < 0)
        Quad(first, first + 3, first + 2, first + 1);
    else
        Quad(first, first + 1, first + 2, first + 3);
}

void MeshBuilder::FaceTri(const glm::vec3& p0, const glm::vec3& p1, const glm::vec3& p2, const glm::vec3& n, bool inverted) {
    const glm::vec3 normal = inverted ? -n : n;
    const int first = VertexCount();
    for (const glm::vec3* p : {&p0, &p1, &p2}) Vertex(*p, normal, Planar(*p, n));
    if (glm::dot(glm::cross(p1 - p0, p2 - p0), normal) < 0)
        Triangle(first, first + 2, first + 1);
    else
        Triangle(first, first + 1, first + 2);
}

void MeshBuilder::FlatQuad(const glm::vec3& p0, const glm::vec3& p1, const glm::vec3& p2, const glm::vec3& p3) {
    glm::vec3 facing = glm::cross(p1 - p0, p2 - p0);
    if (glm::dot(facing, facing) < 1e-14f) facing = glm::cross(p2 - p0, p3 - p0);
    const glm::vec3 n = Normalised(facing);
    const int first = VertexCount();
    for (const glm::vec3* p : {&p0, &p1, &p2, &p3}) Vertex(*p, n, Planar(*p, n));
    Quad(first, first + 1, first + 2, first + 3);
}

void MeshBuilder::FlatTriangle(const glm::vec3& p0, const glm::vec3& p1, const glm::vec3& p2) {
    const glm::vec3 n = Normalised(glm::cross(p1 - p0, p2 - p0));
    const int first = VertexCount();
    for (const glm::vec3* p : {&p0, &p1, &p2}) Vertex(*p, n, Planar(*p, n));
    Triangle(first, first + 1, first + 2);
}

std::unique_ptr<Platform::Mesh> MeshBuilder::ToMesh(Text name) const {
    auto mesh = Platform::Mesh::Make<EngineVertex>(std::move(name), _vertices, _indices);
    Grow(*mesh);
    return mesh;
}

std::vector<std::uint32_t> MeshBuilder::Weld(float epsilon, bool unlessTheyPart) const {
    constexpr std::uint32_t Free = ~0u;
    // Points in one cell are one point, such as those on both sides of a seam.
    std::vector<glm::ivec3> cells;
    cells.reserve(_vertices.size());
    for (const EngineVertex& vertex : _vertices) cells.push_back(glm::ivec3(glm::roundEven(vertex.Position / epsilon)));
    std::vector<std::uint32_t> first(_vertices.size()), slots(std::bit_ceil(2 * _vertices.size() + 1), Free);
    for (std::uint32_t i = 0; i < first.size(); ++i) {
        const auto isOther = [&](std::uint32_t known) {
            return cells[known] != cells[i] || (unlessTheyPart && _vertices[known].Explode != _vertices[i].Explode);
        };
        std::uint64_t slot = 0;
        for (int axis = 0; axis < 3; ++axis) slot = Mixed(slot ^ static_cast<std::uint32_t>(cells[i][axis]));
        for (slot &= slots.size() - 1; slots[slot] != Free && isOther(slots[slot]);) slot = (slot + 1) & (slots.size() - 1);
        if (slots[slot] == Free) slots[slot] = i;
        first[i] = slots[slot];
    }
    return first;
}

MeshPieces MeshBuilder::FindPieces(float weldEpsilon) const {
    const std::vector<std::uint32_t> places = Weld(weldEpsilon, true);
    std::vector<std::uint32_t> parents = places;
    const auto root = [&](std::uint32_t place) {
        while (parents[place] != place) place = parents[place] = parents[parents[place]];
        return place;
    };
    for (std::size_t i = 0; i + 2 < _indices.size(); i += 3)
        for (const std::size_t k : {i + 1, i + 2}) parents[root(_indices[k])] = root(_indices[i]);

    MeshPieces pieces{.Indices = _indices};
    pieces.Piece.reserve(_indices.size() / 3);
    std::vector<std::uint32_t> numbers(_vertices.size(), ~0u);
    // On a closed surface every edge is passed once in each direction, and all these numbers cancel out.
    std::vector<std::uint64_t> sums;
    for (std::size_t i = 0; i + 2 < _indices.size(); i += 3) {
        std::uint32_t& number = numbers[root(_indices[i])];
        if (number == ~0u) {
            number = static_cast<std::uint32_t>(sums.size());
            sums.push_back(0);
        }
        pieces.Piece.push_back(number);
        for (std::size_t k = 0; k < 3; ++k) {
            const std::uint64_t from = places[_indices[i + k]], to = places[_indices[i + (k + 1) % 3]];
            if (from != to) sums[number] += from < to ? Mixed(from << 32 | to) : -Mixed(to << 32 | from);
        }
    }
    for (std::uint32_t i = 0; i < places.size(); ++i)
        if (places[i] == i) pieces.Places.push_back(i);
    pieces.Corners.reserve(_vertices.size());
    for (const EngineVertex& vertex : _vertices)
        pieces.Corners.push_back(
            {vertex.Position, vertex.Explode, static_cast<int>(vertex.Part.y), static_cast<std::uint32_t>(vertex.Part.z)});
    for (const std::uint64_t sum : sums) pieces.IsOpen.push_back(sum != 0);
    return pieces;
}

std::unique_ptr<Platform::Mesh> MeshBuilder::BuildFeatureLines(Text name, PartFlags mask, float angleDeg,
                                                               float weldEpsilon) const {
    struct Edge {
        std::uint32_t A, B;
        glm::vec3 Normal;
        int Uses = 1;
        bool Crease = false;
    };
    const float crease = std::cos(glm::radians(angleDeg));
    const std::vector<std::uint32_t> places = Weld(weldEpsilon, false);
    std::vector<Edge> edges;
    std::unordered_map<std::uint64_t, std::size_t> known;
    edges.reserve(_indices.size() / 2);
    known.reserve(_indices.size() / 2);
    for (std::size_t t = 0; t + 2 < _indices.size(); t += 3) {
        const std::uint32_t corners[] = {_indices[t], _indices[t + 1], _indices[t + 2]};
        if (!(static_cast<std::uint32_t>(_vertices[corners[0]].Part.z) & static_cast<std::uint32_t>(mask))) continue;
        const glm::vec3 &p0 = _vertices[corners[0]].Position, &p1 = _vertices[corners[1]].Position,
                        &p2 = _vertices[corners[2]].Position;
        glm::vec3 normal = glm::cross(p1 - p0, p2 - p0);
        if (glm::dot(normal, normal) < 1e-16f) continue;
        normal = Normalised(normal);
        for (int side = 0; side < 3; ++side) {
            const int next = (side + 1) % 3;
            const auto [low, high] = std::minmax({places[corners[side]], places[corners[next]]});
            const auto [entry, added] = known.try_emplace(std::uint64_t{low} << 32 | high, edges.size());
            if (added) {
                edges.push_back({corners[side], corners[next], normal});
                continue;
            }
            Edge& edge = edges[entry->second];
            ++edge.Uses;
            edge.Crease = edge.Crease || glm::dot(normal, edge.Normal) < crease;
        }
    }

    std::vector<EngineVertex> vertices;
    for (const Edge& edge : edges)
        if (edge.Crease || edge.Uses == 1) vertices.insert(vertices.end(), {_vertices[edge.A], _vertices[edge.B]});
    std::vector<std::uint32_t> indices(vertices.size());
    for (std::size_t i = 0; i < indices.size(); ++i) indices[i] = static_cast<std::uint32_t>(i);
    auto mesh = Platform::Mesh::Make<EngineVertex>(std::move(name), vertices, indices, Platform::Topology::Lines);
    Grow(*mesh);
    return mesh;
}

Platform::Bounds MeshBuilder::ComputeBounds() const {
    if (_vertices.empty()) return {};
    glm::vec3 low = _vertices[0].Position, high = low;
    for (const EngineVertex& vertex : _vertices) {
        low = glm::min(low, vertex.Position);
        high = glm::max(high, vertex.Position);
    }
    return {(low + high) * 0.5f, (high - low) * 0.5f};
}

}  // namespace Torvane::Visuals
