/*
 * Sorts a mesh's triangles by counting: it notes how many corners of each are removed, then lays
 * them out in four runs, so that the three index ranges can overlap without storing an index
 * twice.
 */
#include "visuals/engine/mesh/MeshPieces.h"

#include <array>

namespace Torvane::Visuals {

void SortedTriangles::Sort(const MeshPieces& pieces, const std::function<bool(std::uint32_t vertex)>& isRemoved) {
    // In this order each run holds what it needs.
    enum : std::uint8_t { Closed, Open, CutThrough, Gone, Kinds };
    const std::size_t triangles = pieces.Piece.size();
    _removed.resize(triangles);
    _opened = pieces.IsOpen;
    for (std::size_t t = 0; t < triangles; ++t) {
        int corners = 0;
        for (std::size_t k = 0; k < 3; ++k) corners += isRemoved(pieces.Indices[3 * t + k]);
        _removed[t] = static_cast<std::uint8_t>(corners);
        // One missing corner opens the whole piece, so this pass must end before kindOf is asked.
        if (corners > 0) _opened[pieces.Piece[t]] = 1;
    }
    const auto kindOf = [&](std::size_t t) {
        if (_removed[t] > 0) return _removed[t] == 3 ? Gone : CutThrough;
        return _opened[pieces.Piece[t]] ? Open : Closed;
    };

    std::array<std::uint32_t, Kinds + 1> starts{};
    for (std::size_t t = 0; t < triangles; ++t) starts[kindOf(t) + 1u] += 3;
    for (std::size_t kind = 0; kind < Kinds; ++kind) starts[kind + 1] += starts[kind];
    // Read before the loop below moves the starts on. With one triangle of each kind the starts
    // are 0, 3, 6, 9 and 12, and the cut-through one at 6 lies in all three ranges.
    Kept = {0, starts[Gone]};
    Inside = {starts[Open], starts[Gone] - starts[Open]};
    Removed = {starts[CutThrough], starts[Kinds] - starts[CutThrough]};
    Indices.resize(3 * triangles);
    for (std::size_t t = 0; t < triangles; ++t) {
        std::uint32_t& next = starts[kindOf(t)];
        for (std::size_t k = 0; k < 3; ++k) Indices[next++] = pieces.Indices[3 * t + k];
    }
}

}  // namespace Torvane::Visuals
