#include "visuals/engine/mesh/MeshBuilder.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "visuals/kit/Vectors.h"

using namespace Torvane;
using namespace Torvane::Visuals;

namespace {

std::vector<EngineVertex> VerticesOf(const Torvane::Platform::Mesh& mesh) {
    const auto all = mesh.Vertices<EngineVertex>();
    return {all.begin(), all.end()};
}

// The volume that the triangles enclose; positive when all of them face outwards.
float Volume(const MeshBuilder& builder) {
    const auto mesh = builder.ToMesh("solid");
    const auto vertices = VerticesOf(*mesh);
    const auto indices = mesh->Indices();
    float volume = 0;
    for (std::size_t i = 0; i < indices.size(); i += 3)
        volume += glm::dot(vertices[indices[i]].Position,
                           glm::cross(vertices[indices[i + 1]].Position, vertices[indices[i + 2]].Position)) /
                  6;
    return volume;
}

// Every triangle faces the side of its vertices' normals.
void ExpectNormalsAgree(const MeshBuilder& builder) {
    const auto mesh = builder.ToMesh("solid");
    const auto vertices = VerticesOf(*mesh);
    const auto indices = mesh->Indices();
    for (std::size_t i = 0; i < indices.size(); i += 3) {
        const auto &a = vertices[indices[i]], &b = vertices[indices[i + 1]], &c = vertices[indices[i + 2]];
        const glm::vec3 facing = glm::cross(b.Position - a.Position, c.Position - a.Position);
        ASSERT_GE(glm::dot(facing, a.Normal + b.Normal + c.Normal), -1e-6f) << "triangle " << i / 3;
    }
}

}  // namespace

TEST(Polygon2D, TriangulatesAndOffsets) {
    using namespace Polygon2D;
    EXPECT_EQ(Triangulate({{0, 0}, {1, 0}, {1, 1}, {0, 1}}), (std::vector<int>{3, 0, 1, 1, 2, 3}));
    EXPECT_EQ(Triangulate({{0, 0}, {0, 1}, {1, 0}}), (std::vector<int>{2, 1, 0}));
    const Outline corner{{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}};
    const auto triangles = Triangulate(corner);
    ASSERT_EQ(triangles.size(), 12u);
    float area = 0;
    for (std::size_t i = 0; i < triangles.size(); i += 3) {
        const auto at = [&](std::size_t k) { return corner[static_cast<std::size_t>(triangles[i + k])]; };
        area += SignedArea({at(0), at(1), at(2)});
    }
    EXPECT_NEAR(area, 3, 1e-6);
    for (const Outline& square : {Outline{{0, 0}, {1, 0}, {1, 1}, {0, 1}}, Outline{{0, 0}, {0, 1}, {1, 1}, {1, 0}}})
        EXPECT_NEAR(glm::length(Offset(square, 0.1f)[0] - glm::vec2(-0.1f, -0.1f)), 0, 1e-6);
    Outline cloud{{1, 1}, {0.5f, 0.5f}, {0, 0}, {0.5f, 0}, {0, 1}, {1, 0}};
    EXPECT_EQ(ConvexHull(cloud), (Outline{{0, 0}, {1, 0}, {1, 1}, {0, 1}}));
    EXPECT_EQ(Gear(1, 1.2f, 10).size(), 40u);
    // A notch stays, what lies on a line or nearly so goes.
    const Outline notched{{0, 0}, {1, 0.001f}, {2, 0}, {2, 2}, {1.1f, 2}, {1, 1.9f}, {0.9f, 2}, {0, 2}, {0, 1}};
    EXPECT_EQ(Simplify(notched, 0), notched);
    EXPECT_EQ(Simplify(notched, 0.01f), (Outline{{0, 0}, {2, 0}, {2, 2}, {1.1f, 2}, {1, 1.9f}, {0.9f, 2}, {0, 2}}));
    EXPECT_NEAR(glm::length(Rotor(1, 0.1f, 8)[4]), 0.6f, 1e-5);
}

TEST(MeshBuilder, SolidsAreClosedAndFaceOutwards) {
    struct Case {
        const char* Name;
        std::function<void(MeshBuilder&)> Build;
        float Volume, Tolerance;
    };
    const Case cases[] = {
        {"box",
         [](MeshBuilder& m) {
             m.Box({1, 2, 3}, {2, 1, 4}, 0);
         },
         8, 1e-3f},
        {"inverted box",
         [](MeshBuilder& m) {
             m.Box({1, 2, 3}, {2, 1, 4}, 0, {}, true);
         },
         -8, 1e-3f},
        {"bevelled box",
         [](MeshBuilder& m) {
             m.Box({0, 0, 0}, {1, 1, 1}, 0.1f);
         },
         0.944f, 5e-3f},
        {"hollow box",
         [](MeshBuilder& m) {
             m.HollowBox({0, 0, 0}, {1, 1, 1}, 0.1f);
         },
         1 - 0.512f, 1e-3f},
        {"cylinder",
         [](MeshBuilder& m) {
             m.Cylinder({0, 0, 0}, {0, -2, 0}, 1, 64);
         },
         2 * Pi, 0.02f},
        {"slanting cylinder",
         [](MeshBuilder& m) {
             m.Cylinder({1, 0, 0}, {2, 1, 1}, 0.5f, 64, 0.01f);
         },
         std::sqrt(3.0f) * Pi / 4, 0.02f},
        {"ring",
         [](MeshBuilder& m) {
             m.Ring({0, 0, 0}, {1, 0, 0}, 1, 0.5f, 64);
         },
         0.75f * Pi, 0.01f},
        {"tube",
         [](MeshBuilder& m) {
             const glm::vec3 path[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
             m.Tube(path, 0.1f, 24, {.Wall = 0.03f, .CapStart = true, .CapEnd = true});
         },
         0.0331f, 2e-3f},
        {"extrusion",
         [](MeshBuilder& m) {
             m.Extrude({{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}}, 0, 2, glm::mat4(1));
         },
         6, 1e-3f},
        {"chamfered extrusion",
         [](MeshBuilder& m) {
             m.Extrude({{0, 0}, {1, 0}, {1, 1}, {0, 1}}, 0, 1, glm::mat4(1), 30, 0.1f);
         },
         0.9627f, 1e-3f},
        {"bored block",
         [](MeshBuilder& m) {
             const float edges[] = {0, 2, 4}, bores[] = {1, 3};
             m.BoredBlock(glm::mat4(1), 2, 0, 1, edges, bores, 0.5f, 64, 3);
         },
         8 - 2 * Pi / 4, 0.01f},
        {"plate with a hole",
         [](MeshBuilder& m) {
             m.PlateWithHole(glm::mat4(1), 1, 1, 0.5f, {0.2f, 0}, 0.5f, 64);
         },
         2 - Pi / 8, 0.01f},
    };
    for (const Case& solid : cases) {
        SCOPED_TRACE(solid.Name);
        MeshBuilder builder;
        builder.Transform = Trs({0.3f, 0.2f, 0.1f}, glm::angleAxis(0.7f, glm::normalize(glm::vec3(1, 2, 3))));
        solid.Build(builder);
        EXPECT_NEAR(Volume(builder), solid.Volume, solid.Tolerance);
        ExpectNormalsAgree(builder);
    }
}

TEST(MeshBuilder, AFlatQuadFacesWhereItsCornersRunCounterClockwise) {
    const glm::vec3 a(0, 0, 0), b(2, 0, 0), c(2, 1, 0), d(0, 1, 0);
    const std::pair<std::array<glm::vec3, 4>, glm::vec3> cases[] = {
        {{a, b, c, d}, {0, 0, 1}}, {{d, c, b, a}, {0, 0, -1}}, {{a, b, b, c}, {0, 0, 1}}, {{a, a, a, a}, {0, 1, 0}}};
    for (const auto& [p, normal] : cases) {
        MeshBuilder builder;
        builder.FlatQuad(p[0], p[1], p[2], p[3]);
        const auto mesh = builder.ToMesh("quad");
        EXPECT_EQ(VerticesOf(*mesh)[0].Normal, normal);
        EXPECT_EQ(builder.TriangleCount(), 2);
    }
}

TEST(MeshBuilder, CountsSegmentsInPairs) {
    MeshBuilder builder;
    const std::pair<float, int> cases[] = {{12, 12}, {13, 12}, {15, 16}, {5, 6}, {0, 6}};
    for (const auto& [base, segments] : cases) EXPECT_EQ(builder.Segments(base), segments) << base;
    builder.Detail = 0.55f;
    EXPECT_EQ(builder.Segments(24), 14);
}

TEST(MeshBuilder, LessDetailLeavesOutWhatIsTooSmallToSee) {
    const auto triangles = [](float detail, const std::function<void(MeshBuilder&)>& build) {
        MeshBuilder builder;
        builder.Detail = detail;
        build(builder);
        ExpectNormalsAgree(builder);
        EXPECT_GT(Volume(builder), 0);
        return builder.TriangleCount();
    };
    const auto thinBolt = [](MeshBuilder& m) { m.Cylinder({0, 0, 0}, {0, 1, 0}, 0.02f, 24, 0.005f); };
    const auto wheel = [](MeshBuilder& m) { m.Cylinder({0, 0, 0}, {0, 1, 0}, 5, 24, 0.5f); };
    const auto plate = [](MeshBuilder& m) { m.Box({0, 0, 0}, {1, 1, 1}, 0.02f); };
    const auto casting = [](MeshBuilder& m) { m.Box({0, 0, 0}, {1, 1, 1}, 0.2f); };
    EXPECT_EQ(triangles(1, thinBolt), 24 * 8);
    EXPECT_EQ(triangles(0.55f, thinBolt), 6 * 4);
    EXPECT_EQ(triangles(0.55f, wheel), triangles(1, wheel));
    EXPECT_EQ(triangles(1, plate), 44);
    EXPECT_EQ(triangles(0.55f, plate), 12);
    EXPECT_EQ(triangles(0.55f, casting), 44);
}

TEST(MeshBuilder, SortsTrianglesByWhatCanBeSeen) {
    MeshBuilder builder;
    builder.Box({-5, 0, 0}, {1, 1, 1}, 0.1f);                         // stays whole
    builder.Cylinder({-3, 0, 0}, {-2, 0, 0}, 1, 8, 0, false, false);  // shows its inside at both ends
    builder.Box({0, 0, 0}, {2, 1, 1});                                // is cut through
    builder.Box({5, 0, 0}, {1, 1, 1});                                // goes
    const auto mesh = builder.ToMesh("parts");
    const auto vertices = VerticesOf(*mesh);
    SortedTriangles sorted;
    sorted.Sort(builder.FindPieces(0.004f), [&](std::uint32_t v) { return vertices[v].Position.x > 0; });
    const auto places = [&](const Torvane::Platform::IndexRange& part) {
        std::array<int, 4> counts{};
        for (std::uint32_t i = part.First; i < part.First + part.Count; i += 3) {
            const float x = vertices[sorted.Indices[i]].Position.x;
            ++counts[x < -4 ? 0 : x < -1.5f ? 1 : x < 4 ? 2 : 3];
        }
        return counts;
    };
    EXPECT_EQ(places(sorted.Kept), (std::array{44, 16, 10, 0}));
    EXPECT_EQ(places(sorted.Inside), (std::array{0, 16, 10, 0}));
    EXPECT_EQ(places(sorted.Removed), (std::array{0, 0, 10, 12}));
}

TEST(MeshBuilder, HeatRunsAlongATubeAndIsRestored) {
    MeshBuilder builder;
    builder.Attr.Heat = 0.25f;
    const glm::vec3 path[] = {{0, 0, 0}, {0, 1, 0}};
    builder.Tube(path, 0.1f, 8, {.HeatFrom = 1, .HeatTo = 0.6f});
    const auto vertices = VerticesOf(*builder.ToMesh("tube"));
    EXPECT_FLOAT_EQ(vertices.front().Colour.y, 1);
    EXPECT_FLOAT_EQ(vertices.back().Colour.y, 0.6f);
    EXPECT_EQ(builder.Attr.Heat, 0.25f);
}

TEST(MeshBuilder, FeatureLinesShowOpenAndSharpEdges) {
    const auto lines = [](float angle) {
        MeshBuilder builder;
        builder.Attr.Flags = PartFlags::Casing;
        builder.FlatTriangle({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
        builder.FlatTriangle({1, 0, 0}, glm::vec3(1, std::cos(angle), std::sin(angle)), {0, 1, 0});
        builder.Attr.Flags = PartFlags::Accessory;
        builder.FlatTriangle({5, 0, 0}, {6, 0, 0}, {5, 1, 0});
        return builder.BuildFeatureLines("lines", PartFlags::Casing, 32, 0.004f)->IndexCount() / 2;
    };
    EXPECT_EQ(lines(0), 4u);
    EXPECT_EQ(lines(1.2f), 5u);
    MeshBuilder closed;
    closed.Attr.Flags = PartFlags::Casing;
    closed.Cylinder({0, 0, 0}, {0, 1, 0}, 1, 16);
    EXPECT_EQ(closed.BuildFeatureLines("lines", PartFlags::Casing, 32, 0.004f)->IndexCount() / 2, 32u);  // two rims, no seam
}
