#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <glm/gtc/quaternion.hpp>
#include <glm/mat4x4.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/render/Mesh.h"
#include "visuals/engine/mesh/MeshPieces.h"
#include "visuals/engine/mesh/Polygon2D.h"

namespace Torvane::Visuals {

enum class PartFlags : std::uint32_t {
    None = 0,
    Casing = 1,
    /// The part is bolted on from outside.
    Accessory = 2,
    /// The part is never painted as cut metal.
    NoSection = 8,
};
constexpr PartFlags operator|(PartFlags a, PartFlags b) {
    return static_cast<PartFlags>(static_cast<std::uint32_t>(a) | static_cast<std::uint32_t>(b));
}

/// What the engine's shaders read. Lengths are model units of 100 mm.
struct EngineVertex {
    glm::vec3 Position, Normal;
    /// Openness to the sky, heat weight, shade offset, 1.
    glm::vec4 Colour;
    glm::vec2 Uv0;
    /// Material, cut group, flags, 0.
    glm::vec4 Part;
    /// How far the part moves in the exploded view; 0.
    glm::vec4 Explode;

    static constexpr Platform::VertexAttribute Attributes[] = {
        {Platform::VertexSlot::Position, 3, 0}, {Platform::VertexSlot::Normal, 3, 12}, {Platform::VertexSlot::Colour, 4, 24},
        {Platform::VertexSlot::Uv0, 2, 40},     {Platform::VertexSlot::Uv2, 4, 48},    {Platform::VertexSlot::Uv3, 4, 64}};
    static constexpr Platform::VertexLayout Layout{80, Attributes};
};
static_assert(sizeof(EngineVertex) == 80);

/// Gathers the surfaces of engine parts and makes them into a mesh. Attributes and transform are set between
/// primitives and hold for everything emitted from then on. Faces show their outside to the side of their normal.
class MeshBuilder {
public:
    struct Attributes {
        int Material = 0;
        /// -1 belongs to no group; the shader holds eight.
        int CutGroup = -1;
        PartFlags Flags = PartFlags::None;
        glm::vec3 Explode{0};
        float Occlusion = 1;
        float Heat = 0;
        float Variation = 0;
    };

    Attributes Attr;
    glm::mat4 Transform{1};
    /// Scales the number of segments of round parts. Below 1 what is too small to be seen is left out, too.
    float Detail = 1;

    MeshBuilder();

    int VertexCount() const { return static_cast<int>(_vertices.size()); }
    int TriangleCount() const { return static_cast<int>(_indices.size() / 3); }
    /// Even, and at least 6.
    int Segments(float baseCount) const;

    int Vertex(const glm::vec3& p, const glm::vec3& n, const glm::vec2& uv);
    void Triangle(int a, int b, int c);
    void Quad(int a, int b, int c, int d);
    /// A flat quad of its own vertices that faces n, or away from it when inverted.
    void Face(const glm::vec3& p0, const glm::vec3& p1, const glm::vec3& p2, const glm::vec3& p3, const glm::vec3& n,
              bool inverted = false);
    void FaceTri(const glm::vec3& p0, const glm::vec3& p1, const glm::vec3& p2, const glm::vec3& n, bool inverted = false);
    /// Face the side from which their corners run counter-clockwise.
    void FlatQuad(const glm::vec3& p0, const glm::vec3& p1, const glm::vec3& p2, const glm::vec3& p3);
    void FlatTriangle(const glm::vec3& p0, const glm::vec3& p1, const glm::vec3& p2);

    // Round parts

    /// Turns a profile (distance from the axis, height) about the local y axis; angles in degrees. Joints flatter than
    /// the crease angle are smooth.
    void Lathe(std::span<const glm::vec2> profile, const glm::vec3& origin, const glm::quat& rotation, int segments,
               float creaseDeg, bool inverted = false, float startAngle = 0, float sweep = 360);
    void Cylinder(const glm::vec3& a, const glm::vec3& b, float radius, int segments, float chamfer = 0, bool inverted = false,
                  bool caps = true);
    void Ring(const glm::vec3& a, const glm::vec3& b, float outer, float inner, int segments);

    struct TubeShape {
        /// 0 makes a solid bar.
        float Wall = 0;
        int SamplesPerSpan = 6;
        /// Heat at both ends; a negative first value keeps the current attribute.
        float HeatFrom = -1, HeatTo = -1;
        /// The radius by the share of the length, 0 to 1.
        std::function<float(float)> RadiusAt;
        bool CapStart = false, CapEnd = false;
        /// The tube is only a surface that faces inwards, as that of a port.
        bool InvertedOnly = false;
    };
    void Tube(std::span<const glm::vec3> controlPoints, float radius, int segments, const TubeShape& shape);
    static std::vector<glm::vec3> CatmullRom(std::span<const glm::vec3> points, int samplesPerSpan);

    // Flat-sided parts

    void Box(const glm::vec3& center, const glm::vec3& size, float bevel = 0, const std::optional<glm::quat>& rotation = {},
             bool inverted = false);
    void HollowBox(const glm::vec3& center, const glm::vec3& size, float wall, float bevel = 0,
                   const std::optional<glm::quat>& rotation = {});
    /// A prism along the frame's z of a simple, counter-clockwise outline.
    void Extrude(const Polygon2D::Outline& outline, float z0, float z1, const glm::mat4& frame, float creaseDeg = 30,
                 float bevel = 0);
    /// A block with one bore along y in each of its cells along z.
    void BoredBlock(const glm::mat4& frame, float width, float y0, float y1, std::span<const float> cellEdges,
                    std::span<const float> boreZ, float boreRadius, int segments, int boreMaterial);
    void PlateWithHole(const glm::mat4& frame, float halfWidth, float halfHeight, float thickness, const glm::vec2& holeCenter,
                       float holeRadius, int segments);

    std::unique_ptr<Platform::Mesh> ToMesh(Text name) const;
    /// The open and sharp edges of the surfaces with one of these flags, as lines.
    std::unique_ptr<Platform::Mesh> BuildFeatureLines(Text name, PartFlags mask, float angleDeg, float weldEpsilon) const;
    /// Places closer than the epsilon are one, unless they part in the exploded view.
    MeshPieces FindPieces(float weldEpsilon) const;
    Platform::Bounds ComputeBounds() const;

private:
    /// The first vertex at the place of each vertex.
    std::vector<std::uint32_t> Weld(float epsilon, bool unlessTheyPart) const;
    /// How far a surface may miss its shape, in model units.
    float Tolerance() const { return std::max(0.0f, 1 - Detail) * 0.012f; }
    /// The number of sides that was asked for, or fewer when a circle of this radius needs no more.
    int Sides(float radius, int wanted) const;
    void OrientedTriangle(int a, int b, int c, const glm::vec3& localNormal);
    void OrientedQuad(int a, int b, int c, int d, const glm::vec3& localNormal);
    void OrientedQuadWorld(int a, int b, int c, int d, const glm::vec3& worldNormal);
    const glm::vec3& PositionOf(int vertex) const { return _vertices[static_cast<std::size_t>(vertex)].Position; }
    const glm::vec3& NormalOf(int vertex) const { return _vertices[static_cast<std::size_t>(vertex)].Normal; }

    std::vector<EngineVertex> _vertices;
    std::vector<std::uint32_t> _indices;
};

/// Translation, then rotation, then scale, from the left.
glm::mat4 Trs(const glm::vec3& translation, const glm::quat& rotation = glm::quat(1, 0, 0, 0),
              const glm::vec3& scale = glm::vec3(1));
/// The smallest turn that takes (0, 1, 0) onto a unit vector; about z where that points straight down.
glm::quat RotationFromUp(const glm::vec3& direction);

}  // namespace Torvane::Visuals
