#include "ui/kit/ChartPaths.h"

#include <algorithm>

namespace Torvane::UI {

using Platform::Point;

namespace {

/// A point between two others, this far from the first.
Point Between(Point a, Point b, float distance, float length) {
    return length > 1e-5f ? a + (b - a) * std::clamp(distance / length, 0.0f, 1.0f) : a;
}

/// How far along the way one of several evenly spaced points is, from 0 to 1.
float ShareOf(std::size_t index, std::size_t count) {
    return count > 1 ? static_cast<float>(index) / static_cast<float>(count - 1) : 0;
}

}  // namespace

void ChartPaths::Resize(int count, int samples) {
    _count = count;
    _samples = samples;
    const std::size_t size = First(count);
    if (size <= _points.size()) return;
    _points.resize(size);
    _distances.resize(size);
}

std::span<Point> ChartPaths::Points(int path) { return std::span(_points).subspan(First(path), _samples); }
std::span<const Point> ChartPaths::Points(int path) const { return std::span(_points).subspan(First(path), _samples); }

void ChartPaths::Measure(int path) {
    const std::span<const Point> points = Points(path);
    float* distances = &_distances[First(path)];
    distances[0] = 0;
    for (std::size_t i = 1; i < points.size(); ++i) distances[i] = distances[i - 1] + (points[i] - points[i - 1]).Length();
}

float ChartPaths::Length(int path) const { return _distances[First(path + 1) - 1]; }

void ChartPaths::Bezier(int path, Point a, Point b, Point c, Point d) {
    const std::span<Point> points = Points(path);
    for (std::size_t i = 0; i < points.size(); ++i) {
        const float u = ShareOf(i, points.size()), v = 1 - u;
        points[i] = a * (v * v * v) + b * (3 * v * v * u) + c * (3 * v * u * u) + d * (u * u * u);
    }
    Measure(path);
}

void ChartPaths::Through(int path, std::span<const Point> knots) {
    const std::span<Point> points = Points(path);
    if (knots.size() < 2) {
        std::ranges::fill(points, knots.front());
        Measure(path);
        return;
    }
    float total = 0;
    for (std::size_t i = 1; i < knots.size(); ++i) total += (knots[i] - knots[i - 1]).Length();
    std::size_t knot = 1;
    float start = 0;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const float target = total * ShareOf(i, points.size());
        float length = (knots[knot] - knots[knot - 1]).Length();
        while (start + length < target - 1e-4f && knot + 1 < knots.size()) {
            start += length;
            ++knot;
            length = (knots[knot] - knots[knot - 1]).Length();
        }
        points[i] = Between(knots[knot - 1], knots[knot], target - start, length);
    }
    Measure(path);
}

Point ChartPaths::At(int path, float t) const {
    const std::span<const Point> points = Points(path);
    if (points.size() < 2) return points.back();
    const float* distances = &_distances[First(path)];
    const float target = std::clamp(t, 0.0f, 1.0f) * Length(path);
    std::size_t end = 1;
    while (end + 1 < points.size() && distances[end] < target) ++end;
    return Between(points[end - 1], points[end], target - distances[end - 1], distances[end] - distances[end - 1]);
}

void ChartPaths::Section(int path, float from, float to, std::span<Point> into) const {
    for (std::size_t i = 0; i < into.size(); ++i) into[i] = At(path, from + (to - from) * ShareOf(i, into.size()));
}

}  // namespace Torvane::UI
