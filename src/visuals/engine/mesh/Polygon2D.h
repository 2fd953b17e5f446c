#pragma once

#include <glm/vec2.hpp>
#include <vector>

namespace Torvane::Visuals {

/// Flat outlines, implicitly closed, with y up: a positive area is counter-clockwise.
namespace Polygon2D {

using Outline = std::vector<glm::vec2>;

float SignedArea(const Outline& p);
/// Reverses a clockwise outline in place.
Outline& EnsureCounterClockwise(Outline& p);
/// Index triples, each counter-clockwise.
std::vector<int> Triangulate(const Outline& poly);
/// One point for each point, moved outwards with mitred corners; inwards for a negative distance.
Outline Offset(const Outline& p, float distance);
/// The outline without the points that lie no farther than the tolerance from the line that is left.
Outline Simplify(const Outline& p, float tolerance);
/// Counter-clockwise from the smallest point; sorts the points in place.
Outline ConvexHull(Outline& points);
/// Appends a circle, or an arc with both its ends.
void AddCircle(Outline& points, glm::vec2 center, float radius, int segments, float startDegrees = 0, float sweepDegrees = 360);
Outline Gear(float rootRadius, float tipRadius, int teeth);
/// Three flanks that stand out by the bulge at their middles.
Outline Rotor(float radius, float bulge, int segmentsPerFlank);

}  // namespace Polygon2D

}  // namespace Torvane::Visuals
