#include "platform/render/Mesh.h"

#include <GLES3/gl3.h>

#include <cstring>
#include <glm/common.hpp>

namespace Torvane::Platform {

namespace {

// Above this many vertices indices take four bytes.
constexpr std::size_t ShortIndexVertices = 65000;

}  // namespace

Mesh::~Mesh() {
    if (_array) glDeleteVertexArrays(1, &_array);
    const GLuint buffers[] = {_vertexBuffer, _indexBuffer};
    if (_vertexBuffer) glDeleteBuffers(2, buffers);
}

void Mesh::RecalculateBounds() {
    Bounds = {};
    if (_vertexCount == 0) return;
    glm::vec3 low(0), high(0);
    for (std::size_t i = 0; i < _vertexCount; ++i) {
        glm::vec3 position;
        std::memcpy(&position, _vertices.data() + i * _layout.Stride, sizeof position);
        low = i == 0 ? position : glm::min(low, position);
        high = i == 0 ? position : glm::max(high, position);
    }
    Bounds = {(low + high) * 0.5f, (high - low) * 0.5f};
}

void Mesh::Upload() {
    if (!_array) {
        glGenVertexArrays(1, &_array);
        GLuint buffers[2];
        glGenBuffers(2, buffers);
        _vertexBuffer = buffers[0];
        _indexBuffer = buffers[1];
        glBindVertexArray(_array);
        glBindBuffer(GL_ARRAY_BUFFER, _vertexBuffer);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, _indexBuffer);
        for (const VertexAttribute& attribute : _layout.Attributes) {
            const auto slot = static_cast<GLuint>(attribute.Slot);
            glEnableVertexAttribArray(slot);
            glVertexAttribPointer(slot, attribute.Components, attribute.Bytes ? GL_UNSIGNED_BYTE : GL_FLOAT, attribute.Bytes,
                                  _layout.Stride, reinterpret_cast<const void*>(static_cast<std::uintptr_t>(attribute.Offset)));
        }
    }
    if (_verticesChanged) {
        glBindBuffer(GL_ARRAY_BUFFER, _vertexBuffer);
        // A new store each time: the device may still draw from the old one.
        glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(_vertices.size()), _vertices.data(),
                     _dynamic ? GL_DYNAMIC_DRAW : GL_STATIC_DRAW);
    }
    if (_indicesChanged) {
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, _indexBuffer);
        _wideIndices = _vertexCount > ShortIndexVertices;
        if (_wideIndices) {
            glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(_indices.size() * 4), _indices.data(), GL_STATIC_DRAW);
        } else {
            const std::vector<std::uint16_t> narrow(_indices.begin(), _indices.end());
            glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(narrow.size() * 2), narrow.data(), GL_STATIC_DRAW);
        }
    }
    _verticesChanged = _indicesChanged = false;
}

void Mesh::Bind() {
    if (_array) glBindVertexArray(_array);
    if (!_array || _verticesChanged || _indicesChanged) Upload();
}

void Mesh::ReleaseCpuCopy() {
    Bind();
    glBindVertexArray(0);
    // An assigned {} would only clear them.
    _vertices = std::vector<std::byte>();
    _indices = std::vector<std::uint32_t>();
}

void Mesh::Draw(int instances, const IndexRange& part) const {
    const std::size_t count = IndexCount(part);
    if (count == 0 || instances <= 0) return;
    const std::uintptr_t offset = std::uintptr_t{part.First} * (_wideIndices ? 4 : 2);
    glDrawElementsInstanced(_topology == Topology::Triangles ? GL_TRIANGLES : GL_LINES, static_cast<GLsizei>(count),
                            _wideIndices ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT, reinterpret_cast<const void*>(offset), instances);
}

}  // namespace Torvane::Platform
