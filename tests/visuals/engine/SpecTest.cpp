#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <numbers>

#include "base/Angles.h"
#include "physics/values/JsonText.h"
#include "visuals/engine/model/EngineKinematics.h"
#include "visuals/engine/model/EngineVisualSpec.h"

using namespace Torvane;
using namespace Torvane::Visuals;
using Physics::JsonReader;

namespace {

EngineVisualSpec Spec(std::string_view profile, std::string_view geometry = "null", std::string_view induction = "null") {
    return EngineVisualSpec::FromParts(JsonReader::Parse(profile, false), JsonReader::Parse(geometry, false),
                                       JsonReader::Parse(induction, false));
}

std::vector<double> Firing(const EngineVisualSpec& spec) {
    std::vector<double> degrees;
    for (const VisualCylinder& cylinder : spec.Cylinders) degrees.push_back(cylinder.FiringDegrees);
    return degrees;
}

std::vector<int> Banks(const EngineVisualSpec& spec) {
    std::vector<int> banks;
    for (const VisualCylinder& cylinder : spec.Cylinders) banks.push_back(cylinder.Bank);
    return banks;
}

}  // namespace

TEST(EngineVisualSpec, AnEmptyTuneIsAnInlineFour) {
    const EngineVisualSpec spec = EngineVisualSpec::FromParts({}, {}, {});
    EXPECT_EQ(spec.Architecture, EngineArchitecture::Inline);
    EXPECT_DOUBLE_EQ(spec.Bore, 0.86);
    EXPECT_DOUBLE_EQ(spec.Rod, 1.505);
    EXPECT_EQ(Firing(spec), (std::vector<double>{0, 180, 360, 540}));
    EXPECT_NEAR(spec.Cylinders[0].Z, -1.5 * 1.032, 1e-9);
    EXPECT_NEAR(spec.Cylinders[3].Z, 1.5 * 1.032, 1e-9);
    EXPECT_FALSE(spec.Diesel || spec.Turbo);
}

TEST(EngineVisualSpec, CylindersFindTheirBanks) {
    const struct {
        const char* Profile;
        std::vector<int> Banks;
    } cases[] = {
        {R"({"layout":"boxer","cylinders":4})", {0, 0, 1, 1}},
        {R"({"layout":"v8","cylinders":4,"firing":[{"cyl":1,"bank":"R","deg":0},{"cyl":2,"bank":"L","deg":180},
            {"cyl":3,"bank":"R","deg":360},{"cyl":4,"bank":"L","deg":540}]})",
         {0, 0, 1, 1}},
        {R"({"layout":"w","cylinders":3})", {0, 1, 2}},
        {R"({"cylinders":0})", {0}},
    };
    for (const auto& c : cases) EXPECT_EQ(Banks(Spec(c.Profile)), c.Banks) << c.Profile;
    // Those of the right bank come behind those of the left one, and keep their firing points.
    EXPECT_EQ(Firing(Spec(cases[1].Profile)), (std::vector<double>{180, 540, 0, 360}));
}

TEST(EngineVisualSpec, ReadsWhatShapesTheEngine) {
    EXPECT_DOUBLE_EQ(Spec("{}", R"({"boreMm":500})").Bore, 3.5);
    EXPECT_DOUBLE_EQ(Spec("{}", R"({"boreMm":"95"})").Bore, 0.86);
    EXPECT_DOUBLE_EQ(Spec("{}", R"({"boreMm":-5})").Bore, 0.1);
    const EngineVisualSpec ship = Spec("{}", R"({"boreMm":900,"strokeMm":2700,"rodLengthMm":4050})");
    EXPECT_NEAR(ship.Stroke / ship.Bore, 3, 1e-9);
    EXPECT_NEAR(ship.Rod / ship.Stroke, 1.5, 1e-9);
    const EngineVisualSpec v12 = Spec(R"({"layout":"v","character":"v12","cylinders":12})");
    EXPECT_NEAR(std::abs(v12.BankAngles[0]), 32.5 * Degree, 1e-9);
    // The four rows of any W stand side by side.
    const EngineVisualSpec narrow = Spec(R"({"customLayout":"w","cylinders":8,"bankAngleDeg":15})");
    for (std::size_t i = 1; i < 4; ++i) EXPECT_GE(narrow.BankAngles[i] - narrow.BankAngles[i - 1], 44.9 * Degree);
    EXPECT_TRUE(Spec(R"({"fuel":"diesel"})").Diesel);
    // The custom engine has no fuel of its own: it burns petrol, however high it compresses.
    EXPECT_FALSE(Spec(R"({"character":"custom"})", R"({"compressionRatio":16})").Diesel);
    EXPECT_FALSE(Spec(R"({"turbo":true})", "null", R"({"mode":"na"})").Turbo);
    const std::pair<const char*, EngineArchitecture> singles[] = {
        {R"({"layout":"inline","cylinders":1})", EngineArchitecture::Inline},
        {R"({"layout":"v","cylinders":1})", EngineArchitecture::Inline},
        {R"({"layout":"inline","cylinders":1,"fuel":"diesel"})", EngineArchitecture::Single},
        {R"({"layout":"inline","cylinders":1,"character":"tractor1"})", EngineArchitecture::Single}};
    for (const auto& [profile, architecture] : singles) EXPECT_EQ(Spec(profile).Architecture, architecture) << profile;
    const EngineVisualSpec sampled =
        Spec(R"({"cylinders":2,"physicalCylinders":16,"firing":[{"cyl":1,"deg":0},{"cyl":2,"deg":360}]})");
    EXPECT_TRUE(sampled.Layout.SampledCylinders);
    const EngineVisualSpec rotary = Spec(R"({"layout":"rotary","geometryKind":"rotary","physicalRotors":3})");
    EXPECT_TRUE(rotary.IsRotary());
    EXPECT_EQ(Firing(rotary), (std::vector<double>{0, 120, 240}));
    EXPECT_NEAR(rotary.Cylinders[2].Z, RotorSpacing(rotary), 1e-9);
}

// A tune that only runs differently keeps its model.
TEST(EngineVisualSpec, KeyFollowsTheShape) {
    const std::string key = Spec(R"({"cylinders":6})", R"({"compressionRatio":9})").ModelKey;
    EXPECT_EQ(Spec(R"({"cylinders":6})", R"({"compressionRatio":13})").ModelKey, key);
    EXPECT_NE(Spec(R"({"cylinders":8})", R"({"compressionRatio":9})").ModelKey, key);
    EXPECT_NE(Spec(R"({"cylinders":6})", R"({"boreMm":90})").ModelKey, key);
    EXPECT_NE(Spec(R"({"cylinders":1})").ModelKey, Spec(R"({"cylinders":1,"fuel":"diesel"})").ModelKey);
}

TEST(EngineKinematics, FollowsCrankValvesAndRotor) {
    using namespace EngineKinematics;
    EXPECT_EQ(ValveLift(345, 345, 578), 0);
    EXPECT_DOUBLE_EQ(ValveLift(461.5, 345, 578), 1);
    EXPECT_EQ(ValveLift(700, 345, 578), 0);
    EXPECT_DOUBLE_EQ(ValveLift(10, 700, 40), 1);

    EXPECT_DOUBLE_EQ(ProjectCrankPhase(100, 1000, true, false, false, 10, 720), 160);
    EXPECT_DOUBLE_EQ(ProjectCrankPhase(100, 1000, true, false, false, 200, 720), 400);
    EXPECT_NEAR(ProjectCrankPhase(100, 6000, true, false, true, 50, 720), 121.6, 1e-9);
    EXPECT_EQ(ProjectCrankPhase(100, 6000, true, true, false, 50, 720), 100);

    for (const char* state : {"cranking", "catching", "on", "stopping"}) EXPECT_TRUE(IsTurning(state)) << state;
    for (const char* state : {"off", "starting", ""}) EXPECT_FALSE(IsTurning(state)) << state;

    EXPECT_DOUBLE_EQ(CombustionPulse(0, std::numeric_limits<double>::quiet_NaN()), 0.65);
    EXPECT_EQ(CombustionPulse(150, 1), 0);
    EXPECT_NEAR(CombustionPulse(65, 3), 1.5 / std::numbers::e, 1e-12);

    EXPECT_DOUBLE_EQ(RotaryHousingPoint(0, 1, 0.1).X, 0.9);
    EXPECT_DOUBLE_EQ(RotaryPose(0, 0.1).X, 0.1);
    EXPECT_DOUBLE_EQ(CylinderPhase(10, 90), 640);

    // The rod keeps its length all the way round.
    for (double angle = 0; angle < Tau; angle += 0.1) {
        const SliderCrank pose = SliderCrankPose(angle, 0.43, 1.505);
        EXPECT_NEAR(std::hypot(pose.PinX, pose.PistonY - pose.PinY), 1.505, 1e-12);
    }
}
