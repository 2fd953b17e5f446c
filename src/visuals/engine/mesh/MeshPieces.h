#pragma once

#include <cstdint>
#include <functional>
#include <glm/vec3.hpp>
#include <vector>

#include "platform/render/Mesh.h"

namespace Torvane::Visuals {

/// The triangles of a mesh in pieces that hang together, and what decides which of them are seen.
struct MeshPieces {
    struct Corner {
        glm::vec3 Position;
        /// How far the corner moves in the exploded view.
        glm::vec3 Explode;
        int CutGroup;
        std::uint32_t Flags;
    };
    /// The corner of each vertex.
    std::vector<Corner> Corners;
    std::vector<std::uint32_t> Indices;
    /// The piece of each triangle.
    std::vector<std::uint32_t> Piece;
    /// Whether each piece shows its inside through an open edge.
    std::vector<std::uint8_t> IsOpen;
    /// A vertex at each place that has any.
    std::vector<std::uint32_t> Places;
};

/// The triangles of a mesh sorted by what is left of them, so that whoever draws takes one run of indices and none
/// that can't be seen.
struct SortedTriangles {
    std::vector<std::uint32_t> Indices;
    /// What is still there; what of this can be seen from inside, too; what was taken away, at least in part.
    Platform::IndexRange Kept, Inside, Removed;

    void Sort(const MeshPieces& pieces, const std::function<bool(std::uint32_t vertex)>& isRemoved);

private:
    std::vector<std::uint8_t> _removed, _opened;
};

}  // namespace Torvane::Visuals
