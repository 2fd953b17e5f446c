#include <algorithm>
#include <cmath>
#include <limits>

#include "visuals/engine/mesh/MeshBuilder.h"
#include "visuals/kit/Vectors.h"

namespace Torvane::Visuals {

namespace {

glm::vec3 Axis(int i) {
    glm::vec3 axis(0);
    axis[i % 3] = 1;
    return axis;
}

}  // namespace

void MeshBuilder::Box(const glm::vec3& center, const glm::vec3& size, float bevel, const std::optional<glm::quat>& rotation,
                      bool inverted) {
    const glm::mat4 saved = Transform;
    Transform = saved * Trs(center, rotation.value_or(glm::quat(1, 0, 0, 0)));
    const glm::vec3 half = size * 0.5f;
    // Extreme builds ask for boxes of a negative size, which leave no room for a bevel.
    bevel = std::max(0.0f, std::min(bevel, 0.95f * std::min({half.x, half.y, half.z})));
    if (bevel < 4 * Tolerance()) bevel = 0;
    const glm::vec3 inner = half - bevel;

    for (int a = 0; a < 3; ++a)
        for (const float side : {-1.0f, 1.0f}) {
            const glm::vec3 normal = side * Axis(a), middle = normal * half[a];
            const glm::vec3 u = Axis(a + 1) * inner[(a + 1) % 3], v = Axis(a + 2) * inner[(a + 2) % 3];
            Face(middle - u - v, middle + u - v, middle + u + v, middle - u + v, normal, inverted);
        }
    if (bevel > 0) {
        // A chamfer takes the normals of the faces it lies between, so that light runs round it as round a casting's edge.
        const auto light = [&](std::initializer_list<glm::vec3> normals) {
            auto vertex = _vertices.end() - static_cast<std::ptrdiff_t>(normals.size());
            for (const glm::vec3& n : normals) (vertex++)->Normal = Normalised(glm::mat3(Transform) * (inverted ? -n : n));
        };
        for (int e = 0; e < 3; ++e)
            for (const float j : {-1.0f, 1.0f})
                for (const float k : {-1.0f, 1.0f}) {
                    const int g = (e + 1) % 3, m = (e + 2) % 3;
                    const glm::vec3 along = Axis(e) * inner[e];
                    const glm::vec3 p = Axis(g) * (j * half[g]) + Axis(m) * (k * inner[m]),
                                    q = Axis(g) * (j * inner[g]) + Axis(m) * (k * half[m]);
                    const glm::vec3 towardsP = j * Axis(g), towardsQ = k * Axis(m);
                    Face(p - along, p + along, q + along, q - along, Normalised(towardsP + towardsQ), inverted);
                    light({towardsP, towardsP, towardsQ, towardsQ});
                }
        for (const float j : {-1.0f, 1.0f})
            for (const float k : {-1.0f, 1.0f})
                for (const float l : {-1.0f, 1.0f}) {
                    const glm::vec3 corner(j, k, l);
                    const auto at = [&](float x, float y, float z) { return glm::vec3(x, y, z) * corner; };
                    FaceTri(at(half.x, inner.y, inner.z), at(inner.x, half.y, inner.z), at(inner.x, inner.y, half.z),
                            Normalised(corner), inverted);
                    light({at(1, 0, 0), at(0, 1, 0), at(0, 0, 1)});
                }
    }
    Transform = saved;
}

void MeshBuilder::HollowBox(const glm::vec3& center, const glm::vec3& size, float wall, float bevel,
                            const std::optional<glm::quat>& rotation) {
    Box(center, size, bevel, rotation);
    Box(center, size - 2 * wall, std::max(0.0f, bevel - wall / 2), rotation, true);
}

void MeshBuilder::Extrude(const Polygon2D::Outline& exact, float z0, float z1, const glm::mat4& frame, float creaseDeg,
                          float bevel) {
    const glm::mat4 saved = Transform;
    Transform = saved * frame;
    const Polygon2D::Outline outline = Polygon2D::Simplify(exact, Tolerance());
    if (bevel < 4 * Tolerance()) bevel = 0;
    const std::vector<int> triangles = Polygon2D::Triangulate(outline);
    const Polygon2D::Outline cap = bevel > 0 ? Polygon2D::Offset(outline, -bevel) : outline;
    for (const auto& [z, normal] : {std::pair(z0, glm::vec3(0, 0, -1)), {z1, glm::vec3(0, 0, 1)}}) {
        const int first = VertexCount();
        for (const glm::vec2& p : cap) Vertex({p, z}, normal, p);
        for (std::size_t t = 0; t + 2 < triangles.size(); t += 3)
            OrientedTriangle(first + triangles[t], first + triangles[t + 1], first + triangles[t + 2], normal);
    }

    const float crease = std::cos(glm::radians(creaseDeg));
    const std::size_t n = outline.size();
    const auto normalOf = [&](std::size_t edge) {
        const glm::vec2 d = outline[(edge + 1) % n] - outline[edge % n];
        return Normalised(glm::vec2(d.y, -d.x));
    };
    for (std::size_t k = 0; k < n; ++k) {
        const std::size_t next = (k + 1) % n;
        const glm::vec2 along = outline[next] - outline[k];
        if (glm::dot(along, along) < 1e-14f) continue;
        const glm::vec2 own = normalOf(k);
        const auto blended = [&](std::size_t neighbour) {
            const glm::vec2 other = normalOf(neighbour);
            return glm::dot(own, other) > crease ? Normalised(own + other) : own;
        };
        const glm::vec2 startNormal = blended(k + n - 1), endNormal = blended(next);
        const float low = z0 + bevel, high = z1 - bevel, u = static_cast<float>(k);
        const int a = Vertex({outline[k], low}, {startNormal, 0}, {u, low}),
                  d = Vertex({outline[k], high}, {startNormal, 0}, {u, high});
        const int b = Vertex({outline[next], low}, {endNormal, 0}, {u + 1, low}),
                  c = Vertex({outline[next], high}, {endNormal, 0}, {u + 1, high});
        OrientedQuad(a, b, c, d, {own, 0});
        if (!(bevel > 0)) continue;
        for (const auto& [wall, end, side] : {std::tuple(low, z0, -1.0f), {high, z1, 1.0f}}) {
            const glm::vec3 normal = Normalised(glm::vec3(own, side));
            const int first = VertexCount();
            Vertex({outline[k], wall}, normal, outline[k]);
            Vertex({outline[next], wall}, normal, outline[next]);
            Vertex({cap[next], end}, normal, cap[next]);
            Vertex({cap[k], end}, normal, cap[k]);
            OrientedQuad(first, first + 1, first + 2, first + 3, normal);
        }
    }
    Transform = saved;
}

void MeshBuilder::BoredBlock(const glm::mat4& frame, float width, float y0, float y1, std::span<const float> cellEdges,
                             std::span<const float> boreZ, float boreRadius, int segments, int boreMaterial) {
    constexpr float Endless = std::numeric_limits<float>::max();
    segments = Sides(boreRadius, segments);
    const glm::mat4 saved = Transform;
    Transform = saved * frame;
    const float w = width / 2;
    for (const auto& [y, normal] : {std::pair(y0, glm::vec3(0, -1, 0)), {y1, glm::vec3(0, 1, 0)}})
        for (std::size_t k = 0; k < boreZ.size(); ++k) {
            const float e0 = cellEdges[k] - boreZ[k], e1 = cellEdges[k + 1] - boreZ[k];
            std::vector<float> angles;
            for (int i = 0; i < segments; ++i) angles.push_back(StepAngle(i, segments));
            // The ring meets the corners of its cell exactly.
            for (const glm::vec2& corner : {glm::vec2(w, e1), glm::vec2(-w, e1), glm::vec2(-w, e0), glm::vec2(w, e0)}) {
                const float angle = std::atan2(corner.y, corner.x);
                angles.push_back(angle < 0 ? angle + TwoPi : angle);
            }
            std::sort(angles.begin(), angles.end());
            const int first = VertexCount();
            for (const float angle : angles) {
                const float c = std::cos(angle), s = std::sin(angle);
                const float toSide = c > 1e-6f ? w / c : c < -1e-6f ? -w / c : Endless;
                const float toEnd = s > 1e-6f ? e1 / s : s < -1e-6f ? e0 / s : Endless;
                for (const float distance : {boreRadius, std::min(toSide, toEnd)}) {
                    const glm::vec3 p(distance * c, y, boreZ[k] + distance * s);
                    Vertex(p, normal, {p.x, p.z});
                }
            }
            const int count = static_cast<int>(angles.size());
            for (int i = 0; i < count; ++i) {
                const int a = first + 2 * i, b = first + 2 * ((i + 1) % count);
                OrientedQuad(a, a + 1, b + 1, b, normal);
            }
        }

    const float start = cellEdges.front(), end = cellEdges.back();
    for (const float side : {1.0f, -1.0f}) {
        const float x = side * w;
        Face({x, y0, start}, {x, y1, start}, {x, y1, end}, {x, y0, end}, {side, 0, 0});
    }
    for (const auto& [z, side] : {std::pair(start, -1.0f), {end, 1.0f}})
        Face({-w, y0, z}, {w, y0, z}, {w, y1, z}, {-w, y1, z}, {0, 0, side});

    const Attributes outside = Attr;
    Attr.Material = boreMaterial;
    Attr.Occlusion *= 0.8f;
    for (const float z : boreZ) {
        const int first = VertexCount();
        for (int i = 0; i <= segments; ++i) {
            const float angle = StepAngle(i, segments);
            const glm::vec3 outwards(std::cos(angle), 0, std::sin(angle));
            for (const float y : {y0, y1}) Vertex(outwards * boreRadius + glm::vec3(0, y, z), -outwards, {angle * boreRadius, y});
        }
        for (int j = 0; j < segments; ++j) {
            const int bottom = first + 2 * j;
            OrientedQuadWorld(bottom, bottom + 2, bottom + 3, bottom + 1, NormalOf(bottom) + NormalOf(bottom + 2));
        }
    }
    Attr = outside;
    Transform = saved;
}

void MeshBuilder::PlateWithHole(const glm::mat4& frame, float halfWidth, float halfHeight, float thickness,
                                const glm::vec2& holeCenter, float holeRadius, int segments) {
    // The block's bore runs along y; a plate's hole along z.
    const glm::quat upright = glm::angleAxis(Pi / 2, glm::vec3(1, 0, 0));
    const float edges[] = {holeCenter.y - halfHeight, holeCenter.y + halfHeight}, bore[] = {0};
    BoredBlock(frame * Trs({holeCenter, 0}, upright), 2 * halfWidth, -thickness / 2, thickness / 2, edges, bore, holeRadius,
               segments, Attr.Material);
}

}  // namespace Torvane::Visuals
