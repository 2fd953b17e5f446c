#include <algorithm>
#include <glm/common.hpp>

#include "visuals/kit/Vectors.h"
#include "visuals/track/TrackVehicleBuilder.h"
#include "visuals/track/VehicleParts.h"

namespace Torvane::Visuals::TrackTruckBuilder {

using namespace VehicleParts;

namespace {

constexpr Color32 Frame{46, 48, 54, 255}, Bumper{70, 73, 80, 255}, Chrome{176, 180, 188, 255}, Seat{34, 34, 38, 255},
    Shirt{66, 98, 140, 255}, ShirtShade{52, 78, 114, 255}, Trousers{48, 50, 60, 255}, Skin{226, 184, 152, 255},
    Straw{226, 200, 124, 255}, StrawShade{190, 164, 96, 255};

// From tail to nose
constexpr Section PickupBody[] = {
    {-2.7f, 0.56f, 1.12f, 0.9f, 0.92f}, {-2.55f, 0.38f, 1.12f, 0.92f, 0.94f}, {-0.85f, 0.34f, 1.12f, 0.93f, 0.95f},
    {1.15f, 0.34f, 1.1f, 0.93f, 0.95f}, {2.2f, 0.36f, 1.05f, 0.9f, 0.93f},    {2.5f, 0.48f, 1, 0.82f, 0.86f},
};
// The tractor's, from the driver to the front
constexpr Section Hood[] = {{0.05f, 1, 1.58f, 0.36f, 0.33f}, {1.3f, 1, 1.52f, 0.35f, 0.31f}, {1.78f, 1.02f, 1.42f, 0.3f, 0.26f}};

/// The pickup's body between its sections.
Section PickupAt(float z) {
    std::size_t i = 0;
    while (i + 2 < std::size(PickupBody) && PickupBody[i + 1].Z < z) ++i;
    const Section &a = PickupBody[i], &b = PickupBody[i + 1];
    const float t = (z - a.Z) / (b.Z - a.Z);
    const glm::vec3 low = glm::mix(a.Low(), b.Low(), t), high = glm::mix(a.High(), b.High(), t);
    return {z, low.y, high.y, low.x, high.x};
}

/// With openings along the arches, so that the brakes show behind the wheels.
std::vector<Section> PickupWithArches(const Arch& front, const Arch& rear) {
    std::vector<Section> body(std::begin(PickupBody), std::end(PickupBody));
    for (const Arch& arch : {rear, front}) {
        std::vector<Section> opening;
        for (int k = arch.Steps; k >= 0; --k) {
            const glm::vec2 edge = arch.At(k);
            Section section = PickupAt(edge.x);
            if (k == arch.Steps) opening.push_back(section);
            const glm::vec3 raised =
                glm::mix(section.Low(), section.High(), (edge.y - section.Bottom) / (section.Top - section.Bottom));
            section.Bottom = raised.y;
            section.BottomHalf = raised.x;
            opening.push_back(section);
        }
        opening.push_back(PickupAt(opening.back().Z));
        // The openings lie between two sections each.
        const auto place = std::find_if(body.begin(), body.end(), [&](const Section& s) { return s.Z > arch.Z; });
        body.insert(place, opening.begin(), opening.end());
    }
    return body;
}

void AddPickupCab(TrackMesh& m, Color32 paint, Color32 shade) {
    const glm::vec3 screenLow(0.87f, 1.1f, 1.15f), roofFront(0.74f, 1.8f, 0.5f), roofRear(0.74f, 1.82f, -0.62f),
        backLow(0.86f, 1.12f, -0.85f);
    Across(m, screenLow, roofFront, Glass);
    Across(m, roofFront, roofRear, paint);
    Across(m, roofRear, backLow, shade);
    Across(m, {0.63571197f, 1.722f, -0.6642f}, {0.684096f, 1.386f, -0.7746f}, Glass);
    for (const float s : Sides) {
        const glm::vec3 side(s, 1, 1);
        m.Quad(screenLow * side, roofFront * side, roofRear * side, backLow * side, Glass);
        Box(m, {0.81f * s, 1.46f, -0.04f}, {0.03f, 0.36f, 0.05f}, paint);
        Box(m, {1.03f * s, 1.22f, 0.98f}, {0.07f, 0.075f, 0.035f}, Carbon);
    }
}

void AddPickupBed(TrackMesh& m, Color32 paint, Color32 shade) {
    constexpr float floor = 0.76f, rail = 1.12f, front = -0.88f, rear = -2.58f;
    Across(m, {0.8f, floor, rear}, {0.8f, floor, front}, Carbon);
    for (const float z : {front, rear}) Across(m, {0.8f, floor, z}, {0.8f, rail, z}, shade);
    Across(m, {0.92f, rail, -2.7f}, {0.94f, rail, rear}, paint);
    const glm::vec3 barLow(0.87f, rail, -1.08f), barHigh(0.72f, 1.74f, -1);
    for (const float s : Sides) {
        m.Quad({0.8f * s, floor, rear}, {0.8f * s, floor, front}, {0.8f * s, rail, front}, {0.8f * s, rail, rear}, shade);
        m.Quad({0.8f * s, rail, rear}, {0.94f * s, rail, rear}, {0.95f * s, rail, -0.85f}, {0.8f * s, rail, -0.85f}, paint);
        const glm::vec3 side(s, 1, 1);
        Limb(m, barLow * side, barHigh * side, 0.035f, Carbon);
    }
    Limb(m, {-barHigh.x, barHigh.y, barHigh.z}, barHigh, 0.035f, Carbon);
}

void AddTruckCab(TrackMesh& m, Color32 paint, Color32 shade, Color32 darkShade) {
    constexpr float back = 1.05f, half = 1.24f;
    // The front's edge from the floor to the roof
    constexpr glm::vec2 front[] = {{0.95f, 3.36f}, {1.95f, 3.38f}, {3.1f, 3.22f}, {3.5f, 3.02f}};
    for (std::size_t i = 1; i < std::size(front); ++i) {
        const auto [y0, z0] = std::pair(front[i - 1].x, front[i - 1].y);
        const auto [y1, z1] = std::pair(front[i].x, front[i].y);
        Across(m, {half, y0, z0}, {half, y1, z1}, paint);
        for (const float s : Sides)
            m.Quad({half * s, y0, back}, {half * s, y0, z0}, {half * s, y1, z1}, {half * s, y1, back}, paint);
    }
    Across(m, {half, 3.5f, 3.02f}, {half, 3.5f, back}, paint);
    Across(m, {half, 0.95f, back}, {half, 3.5f, back}, shade);
    Across(m, {half, 0.95f, back}, {half, 0.95f, 3.36f}, Under);
    Across(m, {0.8f, 1.45f, 1.038f}, {0.8f, 3.05f, 1.038f}, darkShade);
    Across(m, {1.12f, 2.05f, 3.384f}, {1.12f, 3.04f, 3.232f}, Glass);
    Across(m, {0.86f, 1.06f, 3.372f}, {0.86f, 1.78f, 3.388f}, Carbon);
    // Sun visor
    m.Box({0, 3.13f, 3.3f}, {1.2f, 0, 0}, {0, 0.03f, 0}, {0, 0.03f, 0.14f}, Carbon, true);
    // Fairing on the roof
    const glm::vec3 tip(1.14f, 3.5f, 2.85f), top(1.14f, 3.95f, 1.22f), foot(1.14f, 3.5f, 1.22f);
    Across(m, tip, top, paint);
    Across(m, top, foot, shade);
    for (const float s : Sides) {
        const glm::vec3 side(s, 1, 1);
        m.Tri(tip * side, top * side, foot * side, paint);
        m.Quad({1.248f * s, 2.12f, 2.1f}, {1.248f * s, 2.12f, 3.2f}, {1.248f * s, 2.98f, 3.1f}, {1.248f * s, 2.98f, 2.1f}, Glass);
        // Mirror with its arm, step
        Box(m, {1.44f * s, 2.55f, 3.2f}, {0.05f, 0.3f, 0.035f}, Carbon);
        Box(m, {1.33f * s, 2.74f, 3.22f}, {0.11f, 0.025f, 0.025f}, Carbon);
        Box(m, {1.12f * s, 0.62f, 2.86f}, {0.13f, 0.035f, 0.26f}, Carbon);
    }
}

void AddTruckChassis(TrackMesh& m) {
    for (const float s : Sides) {
        Box(m, {0.43f * s, 0.95f, -1.2f}, {0.05f, 0.12f, 2.3f}, Frame);
        // Rear mudguard and its flap
        Box(m, {0.9f * s, 1.15f, -1.95f}, {0.35f, 0.025f, 1.36f}, Carbon);
        m.Quad({0.55f * s, 1.14f, -3.34f}, {1.25f * s, 1.14f, -3.34f}, {1.25f * s, 0.34f, -3.38f}, {0.55f * s, 0.34f, -3.38f},
               Under);
    }
    Box(m, {0, 0.62f, 3.4f}, {1.22f, 0.24f, 0.065f}, Bumper);
    for (const float z : {0.55f, -0.45f, -1.95f, -3.42f}) Box(m, {0, 0.95f, z}, {0.4f, 0.07f, 0.06f}, Frame);
    // Fifth wheel and its ramp
    m.Cylinder({0, 1.1f, -1.95f}, {0, 1.19f, -1.95f}, 0.5f, 12, Carbon, Carbon, Carbon, true);
    m.Box({0, 1.2f, -2.25f}, {0.2f, 0, 0}, {0, 0.012f, 0}, {0, -0.03f, 0.26f}, Frame, true);
    // Tanks, exhaust stack with its heat shield
    m.Cylinder({-0.98f, 0.74f, 0.92f}, {-0.98f, 0.74f, -0.42f}, 0.33f, 10, Chrome, Chrome, Chrome, true);
    m.Cylinder({0.98f, 0.74f, 0.92f}, {0.98f, 0.74f, -0.1f}, 0.33f, 10, Chrome, Chrome, Chrome, true);
    m.Cylinder({0.98f, 1.02f, 0.86f}, {0.98f, 3.72f, 0.86f}, 0.075f, 8, Chrome, Carbon, Carbon, true);
    m.Cylinder({0.98f, 1.3f, 0.86f}, {0.98f, 2.2f, 0.86f}, 0.13f, 8, Pipe, Pipe, Pipe, true);
    Box(m, {0, 0.8f, -3.5f}, {1.16f, 0.08f, 0.04f}, Frame);
    Across(m, {0.25f, 0.75f, -3.543f}, {0.25f, 0.85f, -3.543f}, Plate);
}

void AddDriver(TrackMesh& m) {
    m.Box({0, 1.6f, -1}, {0.19f, 0, 0}, {0, 0.3f, 0}, {0, 0, 0.11f}, Shirt, Shirt, ShirtShade, true);
    m.Blob({0, 2.05f, -0.98f}, {0.11f, 0.13f, 0.12f}, 8, Skin, Skin, Skin, 0);
    m.Cylinder({0, 2.13f, -0.98f}, {0, 2.15f, -0.98f}, 0.28f, 10, StrawShade, StrawShade, Straw, true);
    m.Cylinder({0, 2.15f, -0.98f}, {0, 2.27f, -0.98f}, 0.13f, 8, Straw, Straw, Straw, true);
    for (const float s : Sides) {
        const glm::vec3 elbow(0.25f * s, 1.66f, -0.66f), knee(0.16f * s, 1.3f, -0.5f);
        Limb(m, {0.21f * s, 1.84f, -0.98f}, elbow, 0.045f, Shirt);
        Limb(m, elbow, {0.17f * s, 1.8f, -0.38f}, 0.04f, Shirt);
        Limb(m, {0.11f * s, 1.32f, -0.92f}, knee, 0.07f, Trousers);
        Limb(m, knee, {0.17f * s, 1.06f, -0.36f}, 0.055f, Trousers);
    }
}

}  // namespace

TrackCar BuildPickup(Color32 paint, bool ghost) {
    TrackCar pickup;
    pickup.Kind = TrackVehicleKind::Pickup;
    pickup.WheelR = 0.39f;
    pickup.HalfBase = 1.55f;
    pickup.HalfTrackM = 0.8f;
    pickup.NoseM = 2.56f;
    pickup.ChaseBack = 7.3f;
    pickup.ChaseUp = 2.95f;
    pickup.RimShare = 0.62f;
    TrackMesh m;
    m.Ghost = ghost;
    const Color32 shade = Scale(paint, 0.8f);

    const auto arch = [&](float axle) {
        return Arch{.Z = axle,
                    .AxleY = pickup.WheelR,
                    .Radius = pickup.WheelR + 0.085f,
                    .Inner = 0.86f,
                    .Outer = 0.97f,
                    .Top = shade,
                    .Lip = paint};
    };
    const Arch front = arch(pickup.HalfBase), rear = arch(-pickup.HalfBase);
    LoftSides(m, PickupWithArches(front, rear), paint);
    // Between the wheels, and the wells around them
    constexpr float well = 0.62f, floor = 0.36f;
    Across(m, {well, floor, -2.55f}, {well, floor, 2.2f}, Under);
    LoftUnder(m, std::span(PickupBody).first(2), Under);
    LoftUnder(m, std::span(PickupBody).last(2), Under);
    for (Arch lining : {front, rear}) {
        AddArches(m, lining);
        lining.Inner = well;
        lining.Outer = front.Inner;
        lining.Top = lining.Lip = Under;
        lining.LipDrop = 0;
        lining.SkirtY = floor;
        AddArches(m, lining);
    }
    // Only the bonnet is closed above.
    LoftTop(m, std::span(PickupBody).subspan(3), paint);
    const Section &tail = PickupBody[0], &nose = PickupBody[5];
    Across(m, tail.Low(), tail.High(), shade);
    Across(m, nose.Low(), nose.High(), Carbon);
    AddPickupCab(m, paint, shade);
    AddPickupBed(m, paint, shade);
    Headlamps(m, {0.5f, 0.84f, 2.508f}, {0.82f, 0.84f, 2.5f}, {0.82f, 0.96f, 2.5f}, {0.5f, 0.96f, 2.508f});
    for (const float s : Sides) Box(m, {0.95f * s, 0.33f, 0.15f}, {0.05f, 0.02f, 0.78f}, Carbon);
    Box(m, {0, 0.47f, -2.74f}, {0.93f, 0.08f, 0.06f}, Bumper);
    Box(m, {0, 0.56f, 2.5f}, {0.87f, 0.1f, 0.07f}, Bumper);
    Across(m, {0.25f, 0.42f, -2.803f}, {0.25f, 0.52f, -2.803f}, Plate);
    // Handle of the tailgate, exhaust
    Box(m, {0, 1, -2.705f}, {0.12f, 0.025f, 0.01f}, Carbon);
    m.Cylinder({0.56f, 0.33f, -2.58f}, {0.56f, 0.33f, -2.8f}, 0.045f, 8, Pipe, Under, Under, true);

    pickup.Body = m.ToMesh("TrackPickupBody");
    pickup.Wheel = WheelMesh(m, pickup.WheelR, 0.14f, "TrackPickupWheel", pickup.RimShare);
    AddLamps(pickup, m, "TrackPickup", -2.706f, {{{0.8f, 0.8f}, {0.91f, 0.8f}, {0.91f, 1.08f}, {0.8f, 1.08f}}},
             LampCorners{{{0.8f, 0.7f}, {0.91f, 0.7f}, {0.91f, 0.78f}, {0.8f, 0.78f}}});
    pickup.Shadow = ShadowMesh(m, {.HalfWidth = 1.58f, .HalfLength = 3.3f, .Alpha = 150}, "TrackPickupShadow");
    return pickup;
}

TrackCar BuildTruck(Color32 paint, bool ghost) {
    TrackCar truck;
    truck.Kind = TrackVehicleKind::Truck;
    truck.WheelR = 0.52f;
    truck.HalfBase = 1.95f;
    truck.HalfTrackM = 1.02f;
    truck.NoseM = 3.46f;
    truck.ChaseBack = 10.6f;
    truck.ChaseUp = 4.9f;
    truck.RimShare = 0.56f;
    for (const float s : Sides) truck.Wheels.push_back({{1.02f * s, 0.52f, 1.95f}, true, false, 0.52f});
    for (const float z : {-1.27f, -2.63f})
        for (const float s : Sides) truck.Wheels.push_back({{0.9f * s, 0.52f, z}, false, true, 0.52f});
    TrackMesh m;
    m.Ghost = ghost;

    AddTruckCab(m, paint, Scale(paint, 0.8f), Scale(paint, 0.66f));
    AddTruckChassis(m);
    AddArches(m, {.Z = 1.95f,
                  .AxleY = 0.52f,
                  .Radius = 0.62f,
                  .Inner = 0.84f,
                  .Outer = 1.25f,
                  .Top = Carbon,
                  .Lip = Carbon,
                  .From = 0.04f,
                  .To = 0.96f,
                  .Steps = 6,
                  .LipDrop = 0});
    Headlamps(m, {0.7f, 0.56f, 3.468f}, {1.12f, 0.56f, 3.468f}, {1.12f, 0.76f, 3.468f}, {0.7f, 0.76f, 3.468f});

    truck.Body = m.ToMesh("TrackTruckBody");
    truck.Wheel = WheelMesh(m, truck.WheelR, 0.16f, "TrackTruckWheelFront", truck.RimShare);
    truck.WheelRear = WheelMesh(m, truck.WheelR, 0.3f, "TrackTruckWheelRear", truck.RimShare);
    AddLamps(truck, m, "TrackTruck", -3.544f, {{{0.76f, 0.74f}, {1.12f, 0.74f}, {1.12f, 0.86f}, {0.76f, 0.86f}}},
             LampCorners{{{0.52f, 0.75f}, {0.68f, 0.75f}, {0.68f, 0.85f}, {0.52f, 0.85f}}});
    truck.Shadow = ShadowMesh(m, {.HalfWidth = 1.9f, .HalfLength = 4.35f, .Alpha = 150}, "TrackTruckShadow");
    return truck;
}

TrackCar BuildTractor(Color32 paint, bool ghost) {
    TrackCar tractor;
    tractor.Kind = TrackVehicleKind::Tractor;
    tractor.WheelR = 0.45f;
    tractor.HalfBase = 1.15f;
    tractor.HalfTrackM = 0.84f;
    tractor.NoseM = 2;
    tractor.ChaseBack = 7.4f;
    tractor.ChaseUp = 3.2f;
    tractor.RimShare = 0.55f;
    tractor.RimShareRear = 0.5f;
    for (const float s : Sides) tractor.Wheels.push_back({{0.7f * s, 0.45f, 1.2f}, true, false, 0.45f});
    for (const float s : Sides) tractor.Wheels.push_back({{0.84f * s, 0.8f, -1.1f}, false, true, 0.8f});
    TrackMesh m;
    m.Ghost = ghost;
    const Color32 shade = Scale(paint, 0.78f);

    // Engine block, axles, weight at the front, drawbar
    Box(m, {0, 0.78f, 0.35f}, {0.26f, 0.22f, 1.25f}, Frame);
    Box(m, {0, 0.45f, 1.2f}, {0.6f, 0.06f, 0.07f}, Frame);
    Box(m, {0, 0.8f, -1.1f}, {0.62f, 0.15f, 0.17f}, Frame);
    Box(m, {0, 0.74f, 1.89f}, {0.28f, 0.17f, 0.1f}, Carbon);
    Box(m, {0, 0.55f, -1.6f}, {0.06f, 0.03f, 0.32f}, Frame);
    LoftSides(m, Hood, paint);
    LoftTop(m, Hood, paint);
    for (const Section& end : {Hood[0], Hood[2]}) Across(m, end.Low(), end.High(), Carbon);
    Headlamps(m, {0.07f, 1.18f, 1.786f}, {0.22f, 1.18f, 1.786f}, {0.21f, 1.3f, 1.786f}, {0.07f, 1.3f, 1.786f});
    // Exhaust and the silencer under it
    m.Cylinder({0.22f, 1.5f, 1.02f}, {0.22f, 1.95f, 1.02f}, 0.08f, 8, Carbon, Carbon, Carbon, true);
    m.Cylinder({0.22f, 1.95f, 1.02f}, {0.22f, 2.46f, 1.02f}, 0.045f, 8, Pipe, Carbon, Carbon, true);
    // Where the driver sits and steers
    Box(m, {0, 0.99f, -0.72f}, {0.44f, 0.05f, 0.66f}, Carbon);
    Box(m, {0, 1.22f, -0.95f}, {0.24f, 0.06f, 0.22f}, Seat);
    Box(m, {0, 1.5f, -1.17f}, {0.24f, 0.24f, 0.05f}, Seat);
    Limb(m, {0, 1.45f, 0}, {0, 1.79f, -0.34f}, 0.03f, Carbon);
    m.Cylinder({0, 1.79f, -0.34f}, {0, 1.8041421f, -0.35414213f}, 0.21f, 10, Carbon, Seat, Seat, true);
    AddArches(m, {.Z = -1.1f,
                  .AxleY = 0.8f,
                  .Radius = 0.9f,
                  .Inner = 0.5f,
                  .Outer = 1.02f,
                  .Top = paint,
                  .Lip = shade,
                  .From = 0.1f,
                  .To = 0.95f,
                  .Steps = 7,
                  .LipDrop = 0,
                  .SkirtY = 1.0f});
    for (const float s : Sides) {
        Limb(m, {0.5f * s, 1, -1.43f}, {0.46f * s, 2.56f, -1.43f}, 0.04f, Carbon);
        // Behind the tail lamp
        Box(m, {0.7f * s, 1.04f, -2}, {0.13f, 0.08f, 0.02f}, Carbon);
    }
    Limb(m, {-0.46f, 2.56f, -1.43f}, {0.46f, 2.56f, -1.43f}, 0.04f, Carbon);
    AddDriver(m);

    tractor.Body = m.ToMesh("TrackTractorBody");
    tractor.Wheel = WheelMesh(m, tractor.WheelR, 0.13f, "TrackTractorWheelFront", tractor.RimShare);
    tractor.WheelRear = WheelMesh(m, 0.8f, 0.24f, "TrackTractorWheelRear", tractor.RimShareRear);
    AddLamps(tractor, m, "TrackTractor", -2.022f, {{{0.6f, 0.99f}, {0.8f, 0.99f}, {0.8f, 1.09f}, {0.6f, 1.09f}}}, {});
    tractor.Shadow = ShadowMesh(m, {.HalfWidth = 1.35f, .HalfLength = 2.45f, .Alpha = 145}, "TrackTractorShadow");
    return tractor;
}

}  // namespace Torvane::Visuals::TrackTruckBuilder
