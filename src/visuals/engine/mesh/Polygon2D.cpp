/*
 * Builds flat outlines and turns them into triangles, hulls, and shifted or thinned copies. An
 * outline is a bare list of points whose last joins the first, so the loops over neighbours wrap
 * round by modulus. The sign of SignedArea tells the direction; Triangulate and Offset ask for it
 * themselves and so take outlines that run either way. AddCircle appends to a list that may
 * already hold points, which lets several arcs be gathered before ConvexHull sorts them and wraps
 * them.
 */
#include "visuals/engine/mesh/Polygon2D.h"

#include <algorithm>
#include <cmath>

#include "visuals/kit/Vectors.h"

namespace Torvane::Visuals::Polygon2D {

namespace {

float Cross(glm::vec2 a, glm::vec2 b) { return a.x * b.y - a.y * b.x; }

// Holds for counter-clockwise triangles only. Points on an edge count as inside, so a corner that
// merely touches a candidate ear blocks it.
bool PointInTriangle(glm::vec2 p, glm::vec2 a, glm::vec2 b, glm::vec2 c) {
    return Cross(b - a, p - a) >= 0 && Cross(c - b, p - b) >= 0 && Cross(a - c, p - c) >= 0;
}

}  // namespace

float SignedArea(const Outline& p) {
    float sum = 0;
    // Half the sum of the cross products of neighbouring points: the unit square from (0, 0) by
    // way of (1, 0) gives 0 + 1 + 1 + 0, so an area of 1.
    for (std::size_t i = 0; i < p.size(); ++i) sum += Cross(p[i], p[(i + 1) % p.size()]);
    return sum / 2;
}

Outline& EnsureCounterClockwise(Outline& p) {
    if (SignedArea(p) < 0) std::reverse(p.begin(), p.end());
    return p;
}

std::vector<int> Triangulate(const Outline& poly) {
    std::vector<int> triangles;
    const int n = static_cast<int>(poly.size());
    if (n <= 2) return triangles;
    std::vector<int> rest(poly.size());
    const bool forward = SignedArea(poly) >= 0;
    // A clockwise outline is walked backwards, since the ear test takes a left turn for a convex
    // corner. The indices still refer to the outline as it was passed in.
    for (int i = 0; i < n; ++i) rest[static_cast<std::size_t>(i)] = forward ? i : n - 1 - i;
    const auto point = [&](int index) { return poly[static_cast<std::size_t>(index)]; };

    while (rest.size() > 3) {
        const std::size_t m = rest.size();
        std::size_t ear = m;
        for (std::size_t i = 0; i < m && ear == m; ++i) {
            const int previous = rest[(i + m - 1) % m], current = rest[i], next = rest[(i + 1) % m];
            const glm::vec2 a = point(previous), b = point(current), c = point(next);
            // Corners on a straight line are no ears, and written this way the test turns down NaN
            // as well.
            if (!(Cross(b - a, c - b) > 1e-9f)) continue;
            const bool blocked = std::any_of(rest.begin(), rest.end(), [&](int other) {
                return other != previous && other != current && other != next && PointInTriangle(point(other), a, b, c);
            });
            if (!blocked) ear = i;
        }
        if (ear == m) {
            // A self-touching outline: a fan over what is left.
            for (std::size_t k = 1; k + 1 < m; ++k) triangles.insert(triangles.end(), {rest[0], rest[k], rest[k + 1]});
            return triangles;
        }
        triangles.insert(triangles.end(), {rest[(ear + m - 1) % m], rest[ear], rest[(ear + 1) % m]});
        rest.erase(rest.begin() + static_cast<std::ptrdiff_t>(ear));
    }
    triangles.insert(triangles.end(), rest.begin(), rest.end());
    return triangles;
}

// Moves each point along the mean of its two edge normals, by as much as keeps both edges at the
// distance. At a right angle the normal and the mitre have a dot product of 0.707, so the point
// moves 1.41 times the distance; the limit of 0.35 stops this at about 2.86 times.
Outline Offset(const Outline& p, float distance) {
    // Sharper corners would run out into spikes.
    constexpr float ShortestMitre = 0.35f;
    Outline moved;
    moved.reserve(p.size());
    const float side = SignedArea(p) >= 0 ? 1.0f : -1.0f;
    const std::size_t n = p.size();
    for (std::size_t i = 0; i < n; ++i) {
        const glm::vec2 in = Normalised(p[i] - p[(i + n - 1) % n]), out = Normalised(p[(i + 1) % n] - p[i]);
        const glm::vec2 normalIn = side * glm::vec2(in.y, -in.x), normalOut = side * glm::vec2(out.y, -out.x);
        const glm::vec2 sum = normalIn + normalOut;
        const float length = glm::length(sum);
        // Where the outline doubles back on itself the two normals cancel out and leave no mitre
        // direction.
        if (length < 1e-5f) {
            moved.push_back(p[i] + normalIn * distance);
        } else {
            const glm::vec2 mitre = sum / length;
            moved.push_back(p[i] + mitre * (distance / std::max(glm::dot(normalIn, mitre), ShortestMitre)));
        }
    }
    return moved;
}

Outline Simplify(const Outline& p, float tolerance) {
    if (!(tolerance > 0) || p.size() <= 3) return p;
    const auto distance = [](glm::vec2 point, glm::vec2 from, glm::vec2 to) {
        const glm::vec2 along = to - from;
        const float length = glm::dot(along, along);
        // Clamped, so the distance is to the stretch between the two points and not to the endless
        // line; a stretch without length counts as a point.
        const float share = length > 0 ? std::clamp(glm::dot(point - from, along) / length, 0.0f, 1.0f) : 0;
        return glm::length(point - from - share * along);
    };
    Outline kept{p[0]};
    std::size_t last = 0;
    // Stretches a line from the last kept point as far as it will go; once a skipped point lies
    // too far off, the point before the line's end is kept. The index runs up to the size, so that
    // the closing line back to the first point is tested too.
    for (std::size_t i = 2; i <= p.size(); ++i) {
        const glm::vec2 next = p[i % p.size()];
        for (std::size_t k = last + 1; k < i; ++k)
            if (distance(p[k], p[last], next) > tolerance) {
                last = i - 1;
                kept.push_back(p[last]);
                break;
            }
    }
    return kept.size() < 3 ? p : kept;
}

// Builds the lower chain from left to right, then the upper one back again. A turn that is not
// strictly to the left drops the middle point, which also removes duplicates and points along a
// side.
Outline ConvexHull(Outline& points) {
    std::sort(points.begin(), points.end(), [](glm::vec2 a, glm::vec2 b) { return a.x != b.x ? a.x < b.x : a.y < b.y; });
    Outline hull;
    const auto chain = [&](auto begin, auto end) {
        const std::size_t start = hull.size();
        for (auto it = begin; it != end; ++it) {
            // Counting from the chain's own start keeps the second chain from eating into the
            // first.
            while (hull.size() >= start + 2 && Cross(hull.back() - hull[hull.size() - 2], *it - hull[hull.size() - 2]) <= 0)
                hull.pop_back();
            hull.push_back(*it);
        }
        // The last point of a chain is the first of the other.
        if (!hull.empty()) hull.pop_back();
    };
    chain(points.begin(), points.end());
    chain(points.rbegin(), points.rend());
    return hull;
}

void AddCircle(Outline& points, glm::vec2 center, float radius, int segments, float startDegrees, float sweepDegrees) {
    // A full circle leaves out the end point, as it would repeat the first; an arc of 4 segments
    // gets 5 points.
    const int count = sweepDegrees >= 359.99f ? segments : segments + 1;
    for (int i = 0; i < count; ++i) {
        const float angle = glm::radians(startDegrees + static_cast<float>(i) * sweepDegrees / static_cast<float>(segments));
        points.push_back(center + radius * glm::vec2(std::cos(angle), std::sin(angle)));
    }
}

Outline Gear(float rootRadius, float tipRadius, int teeth) {
    Outline outline;
    const float pitch = TwoPi / static_cast<float>(teeth);
    for (int i = 0; i < teeth; ++i)
        for (const auto& [part, radius] :
             {std::pair(0.0f, rootRadius), {0.18f, tipRadius}, {0.5f, tipRadius}, {0.68f, rootRadius}}) {
            // Each tooth takes four points within its pitch. With 10 teeth the pitch is 36
            // degrees, so the first tip runs from 6.48 to 18 degrees and the root from 24.48 to
            // the next tooth at 36.
            const float angle = pitch * (static_cast<float>(i) + part);
            outline.push_back(radius * glm::vec2(std::cos(angle), std::sin(angle)));
        }
    return outline;
}

Outline Rotor(float radius, float bulge, int segmentsPerFlank) {
    Outline outline;
    const auto apex = [&](int k) {
        const float angle = StepAngle(k % 3, 3);
        return radius * glm::vec2(std::cos(angle), std::sin(angle));
    };
    for (int k = 0; k < 3; ++k) {
        const glm::vec2 from = apex(k), to = apex(k + 1), outwards = Normalised((from + to) / 2.0f);
        for (int j = 0; j < segmentsPerFlank; ++j) {
            const float g = static_cast<float>(j) / static_cast<float>(segmentsPerFlank);
            // The factor 4g(1 - g) is 0 at the corner and 1 at half way, where the flank stands
            // out by the full bulge. The loop stops short of the far corner, which the next flank
            // emits.
            outline.push_back(from + (to - from) * g + outwards * (4 * bulge * g * (1 - g)));
        }
    }
    return outline;
}

}  // namespace Torvane::Visuals::Polygon2D
