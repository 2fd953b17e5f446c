/*
 * Makes round surfaces in two ways: Lathe turns a profile about an axis, and Tube sweeps a circle
 * along a smoothed path. Cylinder and Ring only write a profile and hand it to Lathe. Both ways
 * emit vertices first and then join them, choosing the winding by comparing each face with the
 * stored normals, so that turning a normal round turns the face with it. Lathe changes Transform
 * and Tube changes Attr.Heat while they emit, and each puts the old value back at its end.
 */
#include <algorithm>
#include <cmath>

#include "visuals/engine/mesh/MeshBuilder.h"
#include "visuals/kit/Vectors.h"

namespace Torvane::Visuals {

void MeshBuilder::Lathe(std::span<const glm::vec2> profile, const glm::vec3& origin, const glm::quat& rotation, int segments,
                        float creaseDeg, bool inverted, float startAngle, float sweep) {
    constexpr float NoLength = 1e-12f;
    const glm::mat4 saved = Transform;
    // The caller's transform stays on the left, so origin and rotation are given in the caller's
    // frame.
    Transform = saved * Trs(origin, rotation);
    const float crease = std::cos(glm::radians(creaseDeg));
    const bool full = sweep >= 359.99f;
    if (full) {
        float radius = 0;
        for (const glm::vec2& point : profile) radius = std::max(radius, point.x);
        // Only a full turn may lose segments here; an arc keeps the number it was given.
        segments = Sides(radius, segments);
    }
    // A full turn closes onto its first ring through the modulus below, while an arc of 12
    // segments needs 13 rings.
    const int rings = full ? segments : segments + 1;
    const int parts = static_cast<int>(profile.size()) - 1;
    const auto along = [&](int k) { return profile[static_cast<std::size_t>(k) + 1] - profile[static_cast<std::size_t>(k)]; };
    // The normal points to the right of the profile's direction: a line that runs up at a fixed
    // radius faces away from the axis, one that runs down faces towards it. The order of the
    // points thus decides which side is outside.
    const auto normalOf = [&](int k) { return Normalised(glm::vec2(along(k).y, -along(k).x)); };

    for (int k = 0; k < parts; ++k) {
        if (glm::dot(along(k), along(k)) < NoLength) continue;
        const glm::vec2 own = normalOf(k);
        // Smooth towards a neighbour that bends away less than the crease angle.
        const auto blended = [&](int neighbour) {
            // A neighbour without length has no normal to blend with, so the joint stays sharp
            // there.
            if (neighbour < 0 || neighbour >= parts || !(glm::dot(along(neighbour), along(neighbour)) > NoLength)) return own;
            const glm::vec2 other = normalOf(neighbour);
            return glm::dot(own, other) > crease ? Normalised(own + other) : own;
        };
        const float side = inverted ? -1.0f : 1.0f;
        const glm::vec2 startNormal = side * blended(k - 1), endNormal = side * blended(k + 1);

        const glm::vec2 start = profile[static_cast<std::size_t>(k)], end = profile[static_cast<std::size_t>(k) + 1];
        // Each stretch of the profile gets vertices of its own, which lets a sharp joint carry two
        // normals at one place.
        const int first = VertexCount();
        for (int i = 0; i < rings; ++i) {
            const float angle = glm::radians(startAngle + static_cast<float>(i) * sweep / static_cast<float>(segments));
            const float c = std::cos(angle), s = std::sin(angle);
            const auto turned = [&](glm::vec2 p) { return glm::vec3(p.x * c, p.y, p.x * s); };
            Vertex(turned(start), turned(startNormal), start);
            Vertex(turned(end), turned(endNormal), end);
        }
        for (int j = 1; j <= segments; ++j) {
            const int a = first + 2 * (j - 1), b = a + 1, d = first + 2 * (full ? j % segments : j), c = d + 1;
            glm::vec3 facing = glm::cross(PositionOf(b) - PositionOf(a), PositionOf(d) - PositionOf(a));
            // With the start on the axis, a and d fall together and the first triangle has no
            // area, so the other one tells the direction.
            if (glm::dot(facing, facing) < 1e-16f)
                facing = glm::cross(PositionOf(c) - PositionOf(b), PositionOf(d) - PositionOf(b));
            const bool outwards = glm::dot(NormalOf(a) + NormalOf(b), facing) >= 0;
            // On the axis one side of the quad has no length.
            if (start.x != 0) Triangle(a, outwards ? b : d, outwards ? d : b);
            if (end.x != 0) Triangle(b, outwards ? c : d, outwards ? d : c);
        }
    }
    Transform = saved;
}

void MeshBuilder::Cylinder(const glm::vec3& a, const glm::vec3& b, float radius, int segments, float chamfer, bool inverted,
                           bool caps) {
    const float length = glm::length(b - a);
    if (length < 1e-6f) return;
    // Two chamfers of at most 0.45 of the length leave a tenth of it between them.
    chamfer = std::min({chamfer, 0.45f * radius, 0.45f * length});
    // Too small to matter at this detail: at 0.5 the tolerance is 0.006, and chamfers below 0.018
    // are dropped.
    if (chamfer < 3 * Tolerance()) chamfer = 0;
    std::vector<glm::vec2> profile;
    if (caps) profile.push_back({0, 0});
    if (chamfer > 0)
        profile.insert(profile.end(),
                       {{radius - chamfer, 0}, {radius, chamfer}, {radius, length - chamfer}, {radius - chamfer, length}});
    else
        profile.insert(profile.end(), {{radius, 0}, {radius, length}});
    if (caps) profile.push_back({0, length});
    // The chamfer meets the side at 45 degrees, more than the crease angle of 35, so its edges
    // stay sharp.
    Lathe(profile, a, RotationFromUp((b - a) / length), segments, 35, inverted);
}

void MeshBuilder::Ring(const glm::vec3& a, const glm::vec3& b, float outer, float inner, int segments) {
    const float length = glm::length(b - a);
    // The outline returns to its first point: out along the bottom, up the outside, in along the
    // top and down the bore, which therefore faces the axis.
    const glm::vec2 profile[] = {{inner, 0}, {outer, 0}, {outer, length}, {inner, length}, {inner, 0}};
    Lathe(profile, a, RotationFromUp((b - a) / length), segments, 30);
}

// The curve passes through every control point when there is at least one sample per span. Each
// span leaves its end to the next and the last point is added once, so 4 points with 6 samples
// give 19.
std::vector<glm::vec3> MeshBuilder::CatmullRom(std::span<const glm::vec3> points, int samplesPerSpan) {
    if (points.size() < 2) return {points.begin(), points.end()};
    std::vector<glm::vec3> path;
    const std::size_t last = points.size() - 1;
    for (std::size_t i = 0; i < last; ++i) {
        const glm::vec3 p1 = points[i], p2 = points[i + 1];
        // An end has no neighbour beyond it, so the nearest point is mirrored through it.
        const glm::vec3 p0 = i > 0 ? points[i - 1] : 2.0f * p1 - p2;
        const glm::vec3 p3 = i + 2 <= last ? points[i + 2] : 2.0f * p2 - p1;
        for (int j = 0; j < samplesPerSpan; ++j) {
            const float t = static_cast<float>(j) / static_cast<float>(samplesPerSpan);
            if (last == 1)
                path.push_back(p1 + (p2 - p1) * t);
            else
                path.push_back(0.5f * (2.0f * p1 + (p2 - p0) * t + (2.0f * p0 - 5.0f * p1 + 4.0f * p2 - p3) * (t * t) +
                                       (-p0 + 3.0f * p1 - 3.0f * p2 + p3) * (t * t * t)));
        }
    }
    path.push_back(points[last]);
    return path;
}

void MeshBuilder::Tube(std::span<const glm::vec3> controlPoints, float radius, int segments, const TubeShape& shape) {
    segments = Sides(radius, segments);
    const float samples = std::min(Detail, 1.0f) * static_cast<float>(shape.SamplesPerSpan);
    const std::vector<glm::vec3> path = CatmullRom(controlPoints, std::max(1, static_cast<int>(std::round(samples))));
    const std::size_t count = path.size();
    if (count < 2) return;

    std::vector<float> lengths(count, 0);
    // Heat, radius and the second texture coordinate follow the length travelled and not the
    // sample number, as samples need not be evenly spaced.
    for (std::size_t k = 1; k < count; ++k) lengths[k] = lengths[k - 1] + glm::length(path[k] - path[k - 1]);
    const float total = std::max(lengths.back(), 1e-6f);

    // A frame carried along the path without twisting.
    std::vector<glm::vec3> normals(count), binormals(count);
    glm::vec3 startTangent(0), endTangent(0);
    for (std::size_t k = 0; k < count; ++k) {
        const glm::vec3 tangent = Normalised(path[std::min(k + 1, count - 1)] - path[k > 0 ? k - 1 : 0]);
        if (k == 0) {
            startTangent = tangent;
            // Along a nearly upright path the up vector would leave next to nothing once its share
            // along the tangent is taken off.
            const glm::vec3 reference = std::fabs(tangent.y) >= 0.9f ? glm::vec3(1, 0, 0) : Up;
            normals[0] = Normalised(reference - tangent * glm::dot(tangent, reference));
        } else {
            // Takes the part along the new tangent off the previous normal, so the frame turns no
            // more than the path does. If hardly anything is left, the previous normal is kept.
            const glm::vec3 moved = normals[k - 1] - tangent * glm::dot(tangent, normals[k - 1]);
            normals[k] = glm::dot(moved, moved) > 1e-10f ? Normalised(moved) : normals[k - 1];
        }
        binormals[k] = glm::cross(tangent, normals[k]);
        endTangent = tangent;
    }
    const auto around = [&](std::size_t k, int i) {
        const float angle = StepAngle(i, segments);
        return normals[k] * std::cos(angle) + binormals[k] * std::sin(angle);
    };

    const float savedHeat = Attr.Heat;
    const bool ramp = shape.HeatFrom >= 0;
    const auto surface = [&](float base, bool inwards) {
        const int first = VertexCount();
        for (std::size_t k = 0; k < count; ++k) {
            const float share = lengths[k] / total;
            if (ramp) Attr.Heat = shape.HeatFrom + std::clamp(share, 0.0f, 1.0f) * (shape.HeatTo - shape.HeatFrom);
            // RadiusAt gives the outer radius, and the bore keeps its proportion to it: with a
            // radius of 0.2 and a bore of 0.15, a value of 0.4 makes the bore 0.3.
            const float r = shape.RadiusAt ? shape.RadiusAt(share) * base / radius : base;
            // The first place is emitted again at the end of the row, so that the texture runs on
            // to the full turn and does not jump back to 0 in the last segment.
            for (int i = 0; i <= segments; ++i) {
                const glm::vec3 direction = around(k, i);
                const float angle = StepAngle(i, segments);
                Vertex(path[k] + direction * r, inwards ? -direction : direction, {r * angle, lengths[k]});
            }
        }
        const int row = segments + 1;
        for (int k = 0; k + 1 < static_cast<int>(count); ++k)
            for (int j = 0; j < segments; ++j) {
                const int v = first + k * row + j;
                const glm::vec3 facing = glm::cross(PositionOf(v + row) - PositionOf(v), PositionOf(v + 1) - PositionOf(v));
                if (glm::dot(facing, NormalOf(v)) >= 0) {
                    Triangle(v, v + row, v + 1);
                    Triangle(v + 1, v + row, v + row + 1);
                } else {
                    Triangle(v, v + 1, v + row);
                    Triangle(v + 1, v + row + 1, v + row);
                }
            }
    };
    // A wall thicker than 0.8 of the radius still leaves a bore of a fifth.
    const float innerRadius = std::max(radius - shape.Wall, 0.2f * radius);
    const auto cap = [&](std::size_t k, const glm::vec3& normal, float heat, float share) {
        if (ramp) Attr.Heat = heat;
        const float outer = shape.RadiusAt ? shape.RadiusAt(share) : radius;
        // In a solid bar the inner vertices all fall onto the centre, which makes the ring a disc.
        const float inner = shape.Wall > 0 ? innerRadius * outer / radius : 0;
        const int first = VertexCount();
        for (int i = 0; i <= segments; ++i) {
            const glm::vec3 direction = around(k, i);
            Vertex(path[k] + direction * outer, normal, {0, 0});
            Vertex(path[k] + direction * inner, normal, {0, 0});
        }
        for (int i = 0; i < segments; ++i) {
            const int o = first + 2 * i;
            const glm::vec3 facing = glm::cross(PositionOf(o + 2) - PositionOf(o), PositionOf(o + 1) - PositionOf(o));
            if (glm::dot(facing, NormalOf(o)) >= 0) {
                Triangle(o, o + 2, o + 1);
                Triangle(o + 1, o + 2, o + 3);
            } else {
                Triangle(o, o + 1, o + 2);
                Triangle(o + 1, o + 3, o + 2);
            }
        }
    };

    if (shape.InvertedOnly) {
        surface(radius, true);
    } else {
        surface(radius, false);
        if (shape.Wall > 0) surface(innerRadius, true);
        // Each cap takes the heat of its own end, and its normal points out of the tube along the
        // path.
        if (shape.CapStart) cap(0, -startTangent, shape.HeatFrom, 0);
        if (shape.CapEnd) cap(count - 1, endTangent, shape.HeatTo, 1);
    }
    Attr.Heat = savedHeat;
}

}  // namespace Torvane::Visuals
