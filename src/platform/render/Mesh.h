#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <glm/vec3.hpp>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "base/Text.h"

namespace Torvane::Platform {

/// Where a shader finds each part of a vertex.
enum class VertexSlot : std::uint8_t { Position, Normal, Colour, Uv0, Uv2, Uv3, InstanceMatrix };

struct VertexAttribute {
    VertexSlot Slot;
    std::uint8_t Components;
    /// The part's place within the vertex, in bytes.
    std::uint16_t Offset;
    /// Unsigned bytes that the shader reads as 0 to 1, in place of floats.
    bool Bytes = false;
};

/// A type of vertex describes itself by a static member `Layout` of this type. It begins with its position.
struct VertexLayout {
    std::uint16_t Stride;
    std::span<const VertexAttribute> Attributes;
};

struct Bounds {
    glm::vec3 Center{0}, Extents{0};
};

/// A run of a mesh's indices; all of them by default.
struct IndexRange {
    std::uint32_t First = 0, Count = ~0u;
};

enum class Topology : std::uint8_t { Triangles, Lines };

/// Vertices and indices, readable here and drawn from a copy on the graphics device, which is made at the first use.
class Mesh {
public:
    Mesh(Text name, VertexLayout layout, Topology topology = Topology::Triangles)
        : Name(std::move(name)), _layout(layout), _topology(topology) {}
    ~Mesh();
    Mesh(const Mesh&) = delete;
    Mesh& operator=(const Mesh&) = delete;

    template <class Vertex>
    static std::unique_ptr<Mesh> Make(Text name, std::span<const Vertex> vertices, std::span<const std::uint32_t> indices,
                                      Topology topology = Topology::Triangles) {
        auto mesh = std::make_unique<Mesh>(std::move(name), Vertex::Layout, topology);
        mesh->SetVertices(vertices);
        mesh->SetIndices(indices);
        mesh->RecalculateBounds();
        return mesh;
    }

    Text Name;
    Platform::Bounds Bounds;

    template <class Vertex>
    void SetVertices(std::span<const Vertex> vertices) {
        const auto bytes = std::as_bytes(vertices);
        _vertices.assign(bytes.begin(), bytes.end());
        _vertexCount = vertices.size();
        _verticesChanged = true;
    }
    /// The vertices, to be changed in place; call MarkVertices afterwards.
    template <class Vertex>
    std::span<Vertex> Vertices() {
        return {reinterpret_cast<Vertex*>(_vertices.data()), _vertices.size() / sizeof(Vertex)};
    }
    template <class Vertex>
    std::span<const Vertex> Vertices() const {
        return {reinterpret_cast<const Vertex*>(_vertices.data()), _vertices.size() / sizeof(Vertex)};
    }
    void MarkVertices() {
        _verticesChanged = true;
        _dynamic = true;
    }
    void SetIndices(std::span<const std::uint32_t> indices) {
        _indices.assign(indices.begin(), indices.end());
        _indexCount = indices.size();
        _indicesChanged = true;
    }
    std::span<const std::uint32_t> Indices() const { return _indices; }
    std::size_t VertexCount() const { return _vertexCount; }
    std::size_t IndexCount() const { return _indexCount; }
    std::size_t IndexCount(const IndexRange& part) const {
        return part.First < _indexCount ? std::min<std::size_t>(part.Count, _indexCount - part.First) : 0;
    }
    std::size_t TriangleCount() const { return _topology == Topology::Triangles ? _indexCount / 3 : 0; }
    const VertexLayout& Layout() const { return _layout; }
    void RecalculateBounds();

    /// Sends what changed to the device and frees the vertices and indices here; the bounds stay.
    void ReleaseCpuCopy();

    /// Makes its buffers current, after sending what changed; further attributes may then be set.
    void Bind();
    /// Draws with the current program what is bound. Does nothing for a mesh without vertices.
    void Draw(int instances, const IndexRange& part = {}) const;

private:
    void Upload();

    VertexLayout _layout;
    Topology _topology;
    std::vector<std::byte> _vertices;
    std::vector<std::uint32_t> _indices;
    std::size_t _vertexCount = 0, _indexCount = 0;
    bool _verticesChanged = false, _indicesChanged = false, _dynamic = false, _wideIndices = false;
    std::uint32_t _array = 0, _vertexBuffer = 0, _indexBuffer = 0;
};

}  // namespace Torvane::Platform
