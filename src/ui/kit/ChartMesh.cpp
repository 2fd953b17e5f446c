#include "ui/kit/ChartMesh.h"

#include <algorithm>
#include <cmath>

#include "base/Angles.h"

namespace Torvane::UI {

using Platform::Color32;
using Platform::Cross;
using Platform::Dot;
using Platform::Point;
using Platform::Rect;

namespace {

constexpr float Nowhere = 1e-4f;
/// How far a corner may stick out, as a multiple of the width.
constexpr float MiterLimit = 3;

Color32 Fade(Color32 color, float strength) {
    color.A = static_cast<std::uint8_t>(std::clamp(static_cast<float>(color.A) * strength, 0.0f, 255.0f));
    return color;
}

Color32 Gone(Color32 color) {
    color.A = 0;
    return color;
}

/// The direction across a way, which must not be 0.
Point Normal(Point way) {
    const float length = way.Length();
    return {-way.Y / length, way.X / length};
}

Point Direction(Point way) {
    const float length = way.Length();
    return length > 1e-5f ? way * (1 / length) : Point{};
}

Point OnCircle(Point center, float radius, float angle) { return center + Point{std::cos(angle), std::sin(angle)} * radius; }

int Segments(float wanted, int least, int most) {
    if (!std::isfinite(wanted)) return least;
    return static_cast<int>(std::clamp(std::ceil(wanted), static_cast<float>(least), static_cast<float>(most)));
}

bool IsEmpty(const Rect& rect) { return rect.Width <= 0 || rect.Height <= 0; }

}  // namespace

ChartMesh::ChartMesh() {
    _vertices.reserve(512);
    _indices.reserve(1024);
}

void ChartMesh::Clear() {
    _vertices.clear();
    _indices.clear();
    _truncated = false;
}

void ChartMesh::Draw(Platform::Painter& painter) const {
    if (!_indices.empty()) painter.Mesh(_vertices, _indices);
}

bool ChartMesh::Fits(std::size_t vertices) {
    if (_vertices.size() + vertices <= MaxVertices) return true;
    _truncated = true;
    return false;
}

int ChartMesh::Vertex(Point at, Color32 color) {
    _vertices.push_back({at.X, at.Y, color});
    return static_cast<int>(_vertices.size()) - 1;
}

void ChartMesh::Triangle(int a, int b, int c) {
    const auto at = [&](int i) { return Point{_vertices[i].X, _vertices[i].Y}; };
    if (Cross(at(b) - at(a), at(c) - at(a)) < 0) std::swap(b, c);
    for (const int i : {a, b, c}) _indices.push_back(static_cast<std::uint16_t>(i));
}

void ChartMesh::Quad(int a, int b, int c, int d) {
    Triangle(a, b, c);
    Triangle(a, c, d);
}

int ChartMesh::Cut(Point at, Point normal, float core, float outer, Color32 color) {
    const int first = Vertex(at - normal * outer, Gone(color));
    Vertex(at - normal * core, color);
    Vertex(at + normal * core, color);
    Vertex(at + normal * outer, Gone(color));
    return first;
}

void ChartMesh::Join(int cut, int next) {
    for (int i = 0; i < 3; ++i) Quad(cut + i, cut + i + 1, next + i + 1, next + i);
}

void ChartMesh::Line(Point a, Point b, float width, Color32 color) {
    const Point way = b - a;
    if (way.Length() < Nowhere || color.A == 0 || !Fits(8)) return;
    const float core = std::max(0.0f, (width - Aa) / 2);
    if (width < Aa) color = Fade(color, width / Aa);
    const Point normal = Normal(way);
    const int start = Cut(a, normal, core, core + Aa, color);
    Join(start, Cut(b, normal, core, core + Aa, color));
}

void ChartMesh::DashedLine(Point a, Point b, float width, float dash, float gap, Color32 color) {
    const float length = (b - a).Length();
    if (length < Nowhere) return;
    const Point direction = (b - a) * (1 / length);
    for (float at = 0; at < length; at += dash + gap)
        Line(a + direction * at, a + direction * std::min(length, at + dash), width, color);
}

void ChartMesh::Polyline(std::span<const Point> points, float width, Color32 color, bool closed,
                         std::span<const Color32> colors) {
    const std::size_t count = points.size();
    if (count <= 1 || !Fits(4 * count)) return;
    FindNormals(points, closed);
    const float core = std::max(0.0f, (width - Aa) / 2);
    const float strength = width < Aa ? width / Aa : 1;
    const int first = VertexCount();
    for (std::size_t i = 0; i < count; ++i)
        Cut(points[i], _normals[i], core, core + Aa, Fade(colors.empty() ? color : colors[i], strength));
    const int last = first + 4 * static_cast<int>(count - 1);
    for (int cut = first; cut < last; cut += 4) Join(cut, cut + 4);
    if (closed) Join(last, first);
}

void ChartMesh::FindNormals(std::span<const Point> points, bool closed) {
    const std::size_t count = points.size();
    _normals.resize(std::max(_normals.size(), count));
    const auto normal = [](Point way) { return way.Length() > 1e-5f ? Normal(way) : Point{}; };
    Point in = closed ? normal(points[0] - points[count - 1]) : Point{};
    for (std::size_t i = 0; i < count; ++i) {
        const Point out = i + 1 < count || closed ? normal(points[(i + 1) % count] - points[i]) : Point{};
        const Point sum = in + out;
        const float squared = Dot(sum, sum);
        if (in == Point{} || out == Point{})
            _normals[i] = sum;
        else if (squared < 1e-8f)
            _normals[i] = out;
        else
            _normals[i] = sum * std::min(MiterLimit, 2 / squared);
        in = out;
    }
}

void ChartMesh::Ring(Point center, float radius, float width, Color32 color) {
    Arc(center, radius, 0, 2 * Pi, width, color, true);
}

void ChartMesh::Arc(Point center, float radius, float from, float to, float width, Color32 color, bool closed) {
    const float sweep = to - from;
    if (radius <= 0 || std::fabs(sweep) < Nowhere) return;
    const int segments = Segments(std::max(radius, 4.0f) * std::fabs(sweep) / 3.5f, 3, 96);
    _outline.clear();
    for (int k = 0; k < segments + (closed ? 0 : 1); ++k)
        _outline.push_back(OnCircle(center, radius, from + sweep * static_cast<float>(k) / static_cast<float>(segments)));
    Polyline(_outline, width, color, closed);
}

void ChartMesh::FillConvex(std::span<const Point> points, Color32 color) {
    const std::size_t count = points.size();
    if (count < 3 || color.A == 0 || !Fits(2 * count)) return;
    float area = 0;
    for (std::size_t i = 0; i < count; ++i) area += Cross(points[i], points[(i + 1) % count]);
    const float side = area >= 0 ? 1.0f : -1.0f;
    const int first = VertexCount();
    Point in = Direction(points[0] - points[count - 1]);
    for (std::size_t i = 0; i < count; ++i) {
        const Point out = Direction(points[(i + 1) % count] - points[i]);
        const Point corner = Point{in.Y + out.Y, -in.X - out.X} * side;
        const float squared = Dot(corner, corner);
        const Point offset =
            squared > 1e-8f ? corner * (Aa / 2 * std::min(MiterLimit, 2 / squared)) : Point{in.Y, -in.X} * (Aa / 2 * side);
        Vertex(points[i] - offset, color);
        Vertex(points[i] + offset, Gone(color));
        in = out;
    }
    const int end = VertexCount();
    for (int i = first + 2; i + 2 < end; i += 2) Triangle(first, i, i + 2);
    for (int i = first; i < end; i += 2) {
        const int next = i + 2 < end ? i + 2 : first;
        Quad(i, i + 1, next + 1, next);
    }
}

void ChartMesh::FillQuad(Point a, Point b, Point c, Point d, Color32 color) {
    const Point corners[] = {a, b, c, d};
    FillConvex(corners, color);
}

void ChartMesh::FillTriangle(Point a, Point b, Point c, Color32 color) {
    const Point corners[] = {a, b, c};
    FillConvex(corners, color);
}

void ChartMesh::FillRect(const Rect& rect, Color32 color) {
    if (IsEmpty(rect)) return;
    FillQuad({rect.X, rect.Y}, {rect.Right(), rect.Y}, {rect.Right(), rect.Bottom()}, {rect.X, rect.Bottom()}, color);
}

void ChartMesh::Gradient(const Rect& rect, const std::array<Color32, 4>& corners) {
    if (IsEmpty(rect) || !Fits(4)) return;
    const int first = Vertex({rect.X, rect.Y}, corners[0]);
    Vertex({rect.Right(), rect.Y}, corners[1]);
    Vertex({rect.Right(), rect.Bottom()}, corners[2]);
    Vertex({rect.X, rect.Bottom()}, corners[3]);
    Quad(first, first + 1, first + 2, first + 3);
}

void ChartMesh::GradientRect(const Rect& rect, Color32 top, Color32 bottom) { Gradient(rect, {top, top, bottom, bottom}); }

void ChartMesh::GradientRectH(const Rect& rect, Color32 left, Color32 right) { Gradient(rect, {left, right, right, left}); }

std::span<const Point> ChartMesh::RoundRect(const Rect& rect, float radius) {
    radius = std::clamp(radius, 0.0f, std::min(rect.Width, rect.Height) / 2);
    const int segments = radius < 1 ? 0 : Segments(radius / 2.5f, 2, 10);
    const float inset = segments == 0 ? 0 : radius;
    const Point centers[] = {{rect.Right() - inset, rect.Y + inset},
                             {rect.Right() - inset, rect.Bottom() - inset},
                             {rect.X + inset, rect.Bottom() - inset},
                             {rect.X + inset, rect.Y + inset}};
    _outline.clear();
    for (int corner = 0; corner < 4; ++corner)
        for (int k = 0; k <= segments; ++k) {
            const float turned = segments == 0 ? 0 : static_cast<float>(k) / static_cast<float>(segments);
            _outline.push_back(OnCircle(centers[corner], inset, (static_cast<float>(corner - 1) + turned) * Pi / 2));
        }
    return _outline;
}

void ChartMesh::FillRoundRect(const Rect& rect, float radius, Color32 color) {
    if (!IsEmpty(rect)) FillConvex(RoundRect(rect, radius), color);
}

void ChartMesh::StrokeRoundRect(const Rect& rect, float radius, float width, Color32 color) {
    if (!IsEmpty(rect)) Polyline(RoundRect(rect, radius), width, color, true);
}

void ChartMesh::Disc(Point center, int segments, float innerRadius, Color32 inner, float outerRadius, Color32 color) {
    if (!Fits(2 * static_cast<std::size_t>(segments) + 1)) return;
    const int middle = Vertex(center, color);
    for (int k = 0; k < segments; ++k) {
        const float angle = 2 * Pi * static_cast<float>(k) / static_cast<float>(segments);
        Vertex(OnCircle(center, innerRadius, angle), inner);
        Vertex(OnCircle(center, outerRadius, angle), Gone(color));
    }
    for (int k = 0; k < segments; ++k) {
        const int here = middle + 1 + 2 * k, next = middle + 1 + 2 * ((k + 1) % segments);
        Triangle(middle, here, next);
        Quad(here, here + 1, next + 1, next);
    }
}

void ChartMesh::FillCircle(Point center, float radius, Color32 color) {
    if (radius <= 0 || color.A == 0) return;
    Disc(center, Segments(1.2f * radius, 10, 72), std::max(0.0f, radius - Aa / 2), color, radius + Aa / 2, color);
}

void ChartMesh::FillSector(Point center, float radius, float from, float to, Color32 color) {
    const float sweep = to - from;
    if (radius <= 0 || std::fabs(sweep) < Nowhere) return;
    const int segments = Segments(std::max(radius, 4.0f) * std::fabs(sweep) / 4, 2, 72);
    _outline.assign(1, center);
    for (int k = 0; k <= segments; ++k)
        _outline.push_back(OnCircle(center, radius, from + sweep * static_cast<float>(k) / static_cast<float>(segments)));
    FillConvex(_outline, color);
}

void ChartMesh::Glow(Point center, float radius, Color32 color) {
    if (radius <= 0.5f || color.A == 0) return;
    Disc(center, Segments(0.8f * radius, 12, 48), 0.45f * radius, Fade(color, 0.38f), radius, color);
}

void ChartMesh::GlowLine(Point a, Point b, float radius, Color32 color) {
    const Point way = b - a;
    if (radius <= 0.5f || way.Length() < Nowhere || color.A == 0 || !Fits(6)) return;
    const Point side = Normal(way) * radius;
    const int first = VertexCount();
    for (const Point end : {a, b}) {
        Vertex(end - side, Gone(color));
        Vertex(end, color);
        Vertex(end + side, Gone(color));
    }
    for (const int i : {first, first + 1}) Quad(i, i + 1, i + 4, i + 3);
}

void ChartMesh::Flame(Point root, Point tip, float halfWidth, Color32 rootColor, Color32 tipColor) {
    const Point way = tip - root;
    if (way.Length() < 0.001f || !Fits(5)) return;
    const Point side = Normal(way) * halfWidth, belly = root + way * 0.45f;
    const Color32 base = Fade(rootColor, 0.6f);
    const int first = Vertex(root - side * 0.8f, base);
    Vertex(root + side * 0.8f, base);
    Vertex(belly - side, rootColor);
    Vertex(belly + side, rootColor);
    Vertex(tip, tipColor);
    Quad(first, first + 1, first + 3, first + 2);
    Triangle(first + 2, first + 3, first + 4);
}

}  // namespace Torvane::UI
