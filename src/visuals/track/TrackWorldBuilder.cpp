#include "visuals/track/TrackWorldBuilder.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>
#include <glm/vec2.hpp>
#include <limits>
#include <string>

#include "base/Rounding.h"
#include "visuals/track/DragStripPlan.h"
#include "visuals/track/TrackPalette.h"

namespace Torvane::Visuals {

namespace Palette = TrackPalette;

namespace {

constexpr std::size_t ChunkRows = 40;
constexpr float WallHeight = 1, WallThickness = 0.35f;

/// The colour of the wall: blue and orange panels in turn, with bare concrete between them.
Color32 PanelOf(std::size_t row) {
    const std::size_t panel = row / 3 % 8;
    return panel == 0 ? Palette::PanelBlue : panel == 4 ? Palette::PanelOrange : Palette::Concrete;
}

// Wraps around; the name alone decides how a world looks.
std::uint32_t SeedOf(std::string_view id) {
    std::uint32_t seed = 17;
    for (const char c : id) seed = seed * 31 + static_cast<unsigned char>(c);
    return seed;
}

template <class Run>
std::unique_ptr<TrackWorld> Timed(Run run) {
    const auto start = std::chrono::steady_clock::now();
    std::unique_ptr<TrackWorld> world = run();
    world->BuildMs = std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
    return world;
}

}  // namespace

std::unique_ptr<TrackWorld> TrackWorldBuilder::Build(const Runtime::TrackLayout& layout) {
    return Timed([&] {
        TrackWorldBuilder builder(layout);
        layout.Endless ? builder.RunEndless() : builder.RunCircuit();
        return std::move(builder._world);
    });
}

std::unique_ptr<TrackWorld> TrackWorldBuilder::BuildStrip() {
    return Timed([] {
        TrackWorldBuilder builder;
        builder.RunStrip();
        return std::move(builder._world);
    });
}

TrackWorldBuilder::TrackWorldBuilder(const Runtime::TrackLayout& layout)
    : _layout(&layout),
      _random(SeedOf(layout.Id)),
      _w(static_cast<float>(Runtime::TrackLayout::HalfWidthM)),
      _b(_w + BarrierBeyondEdgeM) {
    _world->Layout = &layout;
    _world->HalfWidth = _w;
    _world->BarrierOffset = _b;
    _world->TileM = layout.Endless ? static_cast<float>(layout.LengthM) : 0;
    _world->Center = {(layout.MinX + layout.MaxX) / 2, 0, (layout.MinY + layout.MaxY) / 2};
    _world->Radius = std::hypot(layout.MaxX - layout.MinX, layout.MaxY - layout.MinY) / 2;
}

void TrackWorldBuilder::RunCircuit() {
    SurveyRows();
    Road(_world->Opaque);
    Ground();
    Hills();
    Flush("TrackGround", _world->Opaque);
    FinishLine();
    Boards();
    MainStraight();
    Flush("TrackScenery", _world->Opaque);
    Trees();
    FlushTrees("TrackTrees", _world->Opaque);
    _world->Decals = Finish(_decals, "TrackDecals");
    Sky();
}

void TrackWorldBuilder::RunEndless() {
    SurveyRows();
    Road(_world->Tiles);
    Ground();
    Flush("TrackGround", _world->Opaque);
    // They go along with the camera.
    const glm::vec3 center = std::exchange(_world->Center, glm::vec3(0));
    Hills();
    _world->Center = center;
    Flush("TrackHills", _world->Far);
    LaneLines();
    Trees();
    FlushTrees("TrackTrees", _world->Tiles);
    _world->TileDecals = Finish(_decals, "TrackLaneLines");
    _world->Decals = TrackMesh().ToMesh("TrackDecals");
    Sky();
}

TrackWorldBuilder::Frame TrackWorldBuilder::FrameAt(double s) const {
    if (!_layout) return {{static_cast<float>(s), 0, 0}, {1, 0, 0}, {0, 0, 1}};
    const auto [x, y, heading] = _layout->At(s);
    const float cosine = std::cos(heading), sine = std::sin(heading);
    return {{x, 0, y}, {cosine, 0, sine}, {-sine, 0, cosine}};
}

float TrackWorldBuilder::YawOf(const glm::vec3& forward) { return glm::degrees(std::atan2(forward.x, forward.z)); }

float TrackWorldBuilder::Clearance(const glm::vec3& p) const {
    if (!_layout) {
        const glm::vec3 nearest(std::clamp(p.x, DragStripPlan::BehindX, DragStripPlan::EndX), p.y, 0);
        return glm::distance(p, nearest);
    }
    if (_layout->Endless) return std::fabs(p.z);
    float nearest = std::numeric_limits<float>::max();
    for (std::size_t i = 0; i < _layout->X.size(); i += 3) {
        const float dx = _layout->X[i] - p.x, dz = _layout->Y[i] - p.z;
        nearest = std::min(nearest, dx * dx + dz * dz);
    }
    return std::sqrt(nearest);
}

std::unique_ptr<Platform::Mesh> TrackWorldBuilder::Finish(const TrackMesh& mesh, Text name) {
    _world->Vertices += mesh.VertexCount();
    _world->Triangles += mesh.TriangleCount();
    return mesh.ToMesh(std::move(name));
}

void TrackWorldBuilder::Flush(std::string_view name, TrackWorld::Meshes& into) {
    if (_mesh.VertexCount() == 0) return;
    into.push_back(Finish(_mesh, name));
    _mesh.Clear();
}

void TrackWorldBuilder::SurveyRows() {
    const Runtime::TrackLayout& layout = *_layout;
    const Runtime::TrackLayout::Surroundings& around = layout.Around();
    const int count = std::max(8, static_cast<int>(RoundHalfEven(layout.LengthM / RowM)));
    _rows.reserve(static_cast<std::size_t>(count) + 1);
    for (int r = 0; r < count; ++r) {
        const auto s = static_cast<std::size_t>(std::int64_t{r} * layout.Samples / count);
        const float heading = layout.Heading[s];
        _rows.push_back({{layout.X[s], 0, layout.Y[s]},
                         {-std::sin(heading), 0, std::cos(heading)},
                         static_cast<float>(layout.StepM * static_cast<double>(s)),
                         around.Kerb[s],
                         {{around.ReachLeft[s], around.WallLeft[s], around.GravelLeft[s]},
                          {around.ReachRight[s], around.WallRight[s], around.GravelRight[s]}}});
        if (layout.Endless) _rows.back().Middle.x = _world->TileM * static_cast<float>(r) / static_cast<float>(count);
    }
    _rows.push_back(_rows.front());
    _rows.back().Middle.x += _world->TileM;
}

void TrackWorldBuilder::Road(TrackWorld::Meshes& into) {
    // The shader gives each stretch of 10 m a tone of its own.
    const auto stripe = [this](std::size_t row) { return static_cast<int>((_rows[row].Stripe + 1) / 10); };
    const std::size_t count = _rows.size() - 1;
    for (std::size_t first = 0; first < count; first += ChunkRows) {
        const std::size_t end = std::min(first + ChunkRows, count);
        for (const int side : {0, 1}) {
            for (std::size_t row = first, next; row < end; row = next) Bands(row, next = EndOfFace(row, end, stripe), side);
            for (std::size_t row = first, next; row < end; row = next) Barrier(row, next = EndOfFace(row, end, PanelOf), side);
        }
        Flush("TrackRoad" + std::to_string(first / ChunkRows), into);
    }
}

/// The row up to which the road goes straight on and looks the same. Many small faces cost far more than a long one.
template <class Look>
std::size_t TrackWorldBuilder::EndOfFace(std::size_t row, std::size_t end, const Look& look) const {
    constexpr float Straight = 0.0005f;
    const Row& first = _rows[row];
    const auto same = [&](const Row& other) {
        // Gravel, kerbs and tyres change with every row.
        for (const RowSide& side : other.Sides)
            if (!side.Wall || side.Gravel) return false;
        return !other.Kerb && glm::distance(first.Left, other.Left) < Straight;
    };
    std::size_t next = row + 1;
    while (next < end && look(next) == look(row) && same(first) && same(_rows[next]) && same(_rows[next + 1])) ++next;
    return next;
}

void TrackWorldBuilder::Barrier(std::size_t row, std::size_t next, int index) {
    const Row &a = _rows[row], &b = _rows[next];
    const RowSide &sideA = a.Sides[index], &sideB = b.Sides[index];
    const float side = index == 0 ? 1.0f : -1.0f;
    const bool red = row % 2 == 0;
    _mesh.Pattern = TrackMesh::Plain;
    _mesh.StripeStrength = 0;
    // A car's side comes as far as the reach, and what stops it begins there.
    const glm::vec2 reach(sideA.Reach, sideB.Reach);
    if (sideA.Wall && sideB.Wall) {
        // Behind gravel the wall steps back for the tyres before it.
        const glm::vec2 front = reach + glm::vec2(sideA.Gravel, sideB.Gravel) * TyresM;
        Wall(a, b, side * front, side, PanelOf(row));
        if (sideA.Gravel || sideB.Gravel) TyreBarrier(a, b, side * reach, side * front, 0.85f, red);
    } else {
        // Another road's reach may end 0.8 m further.
        TyreBarrier(a, b, side * reach, side * (reach + 0.4f), 0.6f, red);
    }
}

void TrackWorldBuilder::Bands(std::size_t row, std::size_t next, int index) {
    const Row &a = _rows[row], &b = _rows[next];
    struct Band {
        float Outer;
        Color32 Colour;
        float Pattern, Stripes;
    };
    const bool dirt = _layout->Surface == Runtime::TrackLayout::Ground::Dirt;
    const Band verge = dirt ? Band{0, Palette::DryGrass, TrackMesh::Grass, 0} : Band{0, Palette::Verge, TrackMesh::Grass, 1};
    Band kerb = verge, runOff{0, Palette::Grass, TrackMesh::Grass, 1};
    if (a.Kerb && !dirt) kerb = {0, row % 2 == 0 ? Palette::KerbRed : Palette::KerbWhite, TrackMesh::Plain, 0};
    if (a.Sides[index].Gravel) runOff = {0, Palette::Gravel, TrackMesh::Gravel, 0};
    const auto upTo = [](float outer, Band band) {
        band.Outer = outer;
        return band;
    };
    const float road = dirt ? TrackMesh::Gravel : TrackMesh::Asphalt;
    const Band bands[] = {{1.8f, dirt ? Palette::DirtLine : Palette::RacingLine, road, 0},
                          {_w - 0.18f, dirt ? Palette::Dirt : Palette::Asphalt, road, 0},
                          {_w, dirt ? Palette::DirtEdge : Palette::Paint, dirt ? road : TrackMesh::Plain, 0},
                          upTo(_w + KerbM, kerb),
                          upTo(_w + VergeM, verge),
                          upTo(_b - 1, runOff),
                          {_b, Palette::Grass, TrackMesh::Grass, 0.5f}};

    const float side = index == 0 ? 1.0f : -1.0f, reachA = a.Sides[index].Reach, reachB = b.Sides[index].Reach;
    _mesh.Stripe = a.Stripe;
    float inner = 0;
    for (const Band& band : bands) {
        const float innerA = std::min(inner, reachA), outerA = std::min(band.Outer, reachA);
        const float innerB = std::min(inner, reachB), outerB = std::min(band.Outer, reachB);
        inner = band.Outer;
        if (outerA - innerA < 0.01f && outerB - innerB < 0.01f) continue;
        _mesh.Pattern = band.Pattern;
        _mesh.StripeStrength = band.Stripes;
        _mesh.Quad(a.At(side * innerA, 0), a.At(side * outerA, 0), b.At(side * outerB, 0), b.At(side * innerB, 0), band.Colour);
    }
}

// Its front is given at both rows, as are the edges of the tyres.
void TrackWorldBuilder::Wall(const Row& a, const Row& b, glm::vec2 front, float side, Color32 panel) {
    const glm::vec2 back = front + side * WallThickness;
    const float beyond = side * (_b + 9);
    _mesh.Quad(a.At(front.x, 0), a.At(front.x, WallHeight), b.At(front.y, WallHeight), b.At(front.y, 0), panel);
    _mesh.Quad(a.At(front.x, WallHeight), a.At(back.x, WallHeight), b.At(back.y, WallHeight), b.At(front.y, WallHeight),
               Palette::ConcreteTop);
    _mesh.Quad(a.At(back.x, 0), a.At(back.x, WallHeight), b.At(back.y, WallHeight), b.At(back.y, 0), Palette::ConcreteDark);
    _mesh.Pattern = TrackMesh::Grass;
    _mesh.Quad(a.At(back.x, 0), a.At(beyond, GroundY), b.At(beyond, GroundY), b.At(back.y, 0), Palette::Grass);
    _mesh.Pattern = TrackMesh::Plain;
}

void TrackWorldBuilder::TyreBarrier(const Row& a, const Row& b, glm::vec2 inner, glm::vec2 outer, float height, bool red) {
    _mesh.Quad(a.At(inner.x, 0), a.At(inner.x, height), b.At(inner.y, height), b.At(inner.y, 0), Palette::Tyre);
    _mesh.Quad(a.At(inner.x, height), a.At(outer.x, height), b.At(outer.y, height), b.At(inner.y, height),
               red ? Palette::KerbRed : Palette::KerbWhite);
}

void TrackWorldBuilder::Ground() {
    // In squares: the depth of one huge face is too rough, and it comes out in front of the road.
    constexpr float LargestSquare = 500;
    const float reach = _world->Radius + 5200;
    const int squares = static_cast<int>(std::ceil(2 * reach / LargestSquare));
    const glm::vec3 corner = _world->Center + glm::vec3(-reach, GroundY, -reach);
    const auto at = [&](int i, int j) { return corner + glm::vec3(i, 0, j) * (2 * reach / static_cast<float>(squares)); };
    _mesh.Pattern = TrackMesh::Grass;
    for (int i = 0; i < squares; ++i)
        for (int j = 0; j < squares; ++j) _mesh.Quad(at(i, j), at(i, j + 1), at(i + 1, j + 1), at(i + 1, j), Palette::GrassFar);
    _mesh.Pattern = TrackMesh::Plain;
}

void TrackWorldBuilder::LaneLines() {
    constexpr float EveryM = 10, DashM = 4, HalfWidth = 0.075f, Y = 0.012f;
    for (float x = 0; x < _world->TileM - 0.01f; x += EveryM)
        for (const float z : {-_w / 3, _w / 3})
            _decals.Quad({x, Y, z - HalfWidth}, {x, Y, z + HalfWidth}, {x + DashM, Y, z + HalfWidth},
                         {x + DashM, Y, z - HalfWidth}, Palette::Paint);
}

}  // namespace Torvane::Visuals
