#include "visuals/kit/Vectors.h"
#include "visuals/track/TrackVehicleBuilder.h"
#include "visuals/track/VehicleParts.h"

namespace Torvane::Visuals::TrackBikeBuilder {

using namespace VehicleParts;

namespace {

constexpr Color32 Engine{58, 60, 66, 255}, Frame{168, 172, 178, 255}, Dark{26, 27, 31, 255}, Screen{40, 52, 68, 255},
    Suit{38, 40, 47, 255}, SuitLight{58, 61, 70, 255}, Helmet{238, 238, 232, 255}, HelmetShade{196, 198, 200, 255},
    Visor{18, 22, 30, 255}, Fork{196, 170, 92, 255};

// From the rear forward
constexpr Section Belly[] = {
    {-0.28f, 0.19f, 0.36f, 0.08f, 0.15f}, {0.3f, 0.19f, 0.46f, 0.09f, 0.17f}, {0.58f, 0.3f, 0.58f, 0.08f, 0.15f}};
constexpr Section Tank[] = {
    {-0.12f, 0.7f, 0.84f, 0.14f, 0.11f}, {0.12f, 0.68f, 0.95f, 0.17f, 0.13f}, {0.4f, 0.66f, 0.9f, 0.15f, 0.09f}};
constexpr Section Seat[] = {{-0.52f, 0.76f, 0.81f, 0.12f, 0.12f}, {-0.12f, 0.7f, 0.8f, 0.14f, 0.13f}};
constexpr Section Tail[] = {{-0.95f, 0.86f, 0.92f, 0.03f, 0.04f}, {-0.52f, 0.74f, 0.88f, 0.12f, 0.11f}};
constexpr Section Nose[] = {
    {0.4f, 0.56f, 1, 0.17f, 0.15f}, {0.68f, 0.6f, 1.03f, 0.16f, 0.12f}, {0.93f, 0.74f, 0.94f, 0.08f, 0.06f}};

/// Closed all round.
void Loft(TrackMesh& m, std::span<const Section> profile, Color32 sides, Color32 top, Color32 under) {
    LoftSides(m, profile, sides);
    LoftTop(m, profile, top);
    LoftUnder(m, profile, under);
    for (const Section& end : {profile.front(), profile.back()}) Across(m, end.Low(), end.High(), sides);
}

void AddRider(TrackMesh& m, Color32 paint, Color32 shade) {
    // The torso leans forward over the tank.
    m.Box({0, 1.0450001f, -0.08f}, {0.17f, 0, 0}, {0, 0.087336384f, -0.048706844f}, {0, 0.14500004f, 0.26f}, Suit, SuitLight,
          Suit, true);
    Across(m, {0.05f, 1.0035831f, -0.36368096f}, {0.05f, 1.2645832f, 0.104319006f}, paint);
    m.Blob({0, 1.215f, 0.02f}, {0.09f, 0.055f, 0.15f}, 6, paint, shade, Suit, 0);
    m.Blob({0, 1.31f, 0.33f}, {0.12f, 0.13f, 0.15f}, 8, Helmet, Helmet, HelmetShade, 0);
    Across(m, {0.085f, 1.345f, 0.468f}, {0.095f, 1.275f, 0.455f}, Visor);
    for (const float s : Sides) {
        const glm::vec3 elbow(0.275f * s, 1.02f, 0.3f), knee(0.2f * s, 0.7f, 0.12f);
        Limb(m, {0.19f * s, 1.17f, 0.16f}, elbow, 0.046f, Suit);
        Limb(m, elbow, {0.26f * s, 1.01f, 0.47f}, 0.04f, Suit);
        Limb(m, {0.12f * s, 0.88f, -0.3f}, knee, 0.07f, Suit);
        Limb(m, knee, {0.17f * s, 0.42f, -0.26f}, 0.052f, SuitLight);
        Box(m, {0.17f * s, 0.36f, -0.22f}, {0.045f, 0.04f, 0.11f}, Dark);
    }
}

}  // namespace

TrackCar Build(Color32 paint, bool ghost) {
    TrackCar bike;
    bike.Kind = TrackVehicleKind::Bike;
    bike.WheelR = 0.31f;
    bike.HalfBase = 0.71f;
    bike.HalfTrackM = 0;
    bike.NoseM = 0.95f;
    bike.ChaseBack = 5.2f;
    bike.ChaseUp = 2.2f;
    TrackMesh m;
    m.Ghost = ghost;
    const Color32 shade = Scale(paint, 0.78f);

    Box(m, {0, 0.44f, 0.02f}, {0.135f, 0.17f, 0.27f}, Engine);
    for (const float s : Sides) Limb(m, {0.1f * s, 0.82f, 0.4f}, {0.125f * s, 0.45f, -0.18f}, 0.032f, Frame);
    // Swingarm
    m.Box({0, 0.355f, -0.415f}, {0.1f, 0, 0}, {0, 0.03f, 0}, {0, -0.045f, 0.295f}, Frame, true);
    Loft(m, Belly, paint, shade, Dark);
    Loft(m, Tank, paint, paint, Dark);
    Loft(m, Seat, Dark, Dark, Dark);
    Loft(m, Tail, paint, paint, shade);
    Loft(m, Nose, paint, paint, shade);
    Across(m, {0.11f, 1.03f, 0.68f}, {0.09f, 1.2f, 0.46f}, Screen);
    Headlamps(m, {0, 0.78f, 0.936f}, {0.055f, 0.78f, 0.936f}, {0.045f, 0.88f, 0.936f}, {0, 0.88f, 0.936f});
    for (const float s : Sides) Limb(m, {0.085f * s, 0.31f, 0.71f}, {0.085f * s, 0.98f, 0.5f}, 0.024f, Fork);
    // Mudguards, handlebar, exhaust
    Box(m, {0, 0.655f, 0.71f}, {0.07f, 0.012f, 0.2f}, paint);
    m.Box({0, 0.66f, -0.71f}, {0.085f, 0, 0}, {0, 0.012f, 0}, {0, 0.02f, 0.19f}, Dark, true);
    Box(m, {0, 1, 0.47f}, {0.29f, 0.014f, 0.018f}, Dark);
    m.Cylinder({0.16f, 0.34f, 0.1f}, {0.175f, 0.5f, -0.82f}, 0.05f, 8, Pipe, Dark, Dark, true);
    AddRider(m, paint, shade);

    bike.Body = m.ToMesh("TrackBikeBody");
    bike.Wheel = WheelMesh(m, bike.WheelR, 0.06f, "TrackBikeWheelFront", bike.RimShare);
    bike.WheelRear = WheelMesh(m, bike.WheelR, 0.095f, "TrackBikeWheelRear", bike.RimShare);
    AddLamps(bike, m, "TrackBike", -0.953f, {{{0, 0.865f}, {0.035f, 0.865f}, {0.04f, 0.915f}, {0, 0.915f}}}, {});
    bike.Shadow =
        ShadowMesh(m, {.HalfWidth = 0.55f, .HalfLength = 1.3f, .Alpha = 140, .Roundness = 1, .Core = 0.6f}, "TrackBikeShadow");
    return bike;
}

}  // namespace Torvane::Visuals::TrackBikeBuilder
