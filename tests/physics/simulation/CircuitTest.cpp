#include <gtest/gtest.h>

#include <numbers>

#include "physics/simulation/TestBench.h"

namespace Torvane::Physics {
namespace {

/// 200 m that begin again at their end.
AppTrackState Straight() { return Circuit::Read(TestTrack(200, 0, true)); }

/// The car touches the wall on its left at 20 m/s.
TEST(Circuit, WallsTakeSpeedByTheAngle) {
    const struct {
        double Heading, Lost, After;
        const char* Said;
    } cases[] = {{std::numbers::pi / 2, 20, std::numbers::pi / 2, "撞到护栏\n"},
                 {0.5, 5.804, -0.02, "撞到护栏\n"},  // it goes on along the wall
                 {0.1, 0.799, -0.02, ""},
                 {-0.1, 0, -0.1, ""}};
    for (const auto& [heading, lost, after, said] : cases) {
        TestBench car;
        AppTrackState track = Straight();
        track.PosY = 23.6;
        track.Psi = heading;
        track.Off = true;
        car.Circuit.Enter(track);
        car.Said();
        car.Circuit.Advance(TestCar::Dt, 72, 72, 0);
        EXPECT_NEAR(car.Circuit.Track()->ImpactMs, lost, 0.001) << heading;
        EXPECT_DOUBLE_EQ(car.Circuit.Track()->Psi, after) << heading;
        EXPECT_LE(car.Circuit.Track()->Offset, 23.55) << heading;
        EXPECT_EQ(car.Said(), said) << heading;
    }
}

TEST(Circuit, ACarPressedAgainstAWallGlidesAlong) {
    TestBench car;
    AppTrackState track = Straight();
    track.PosY = 23.55;
    track.LatAccel = 5;
    car.Circuit.Enter(track);
    for (int i = 0; i < 15 * 240; ++i) car.Circuit.Advance(TestCar::Dt, 72, 72, 0);
    EXPECT_NEAR(car.Circuit.Track()->Offset, 23.55, 0.05);
    EXPECT_NEAR(car.Circuit.Track()->OdoM, 300, 0.1);
}

TEST(Circuit, ACarWithoutNumbersStaysOnTheTrack) {
    TestBench car;
    AppTrackState track = Straight();
    track.Drift = true;
    track.Slide.Slip = JsMath::NaN;
    car.Circuit.Enter(track);
    for (const double kph : {JsMath::NaN, 72.0, 72.0}) car.Circuit.Advance(TestCar::Dt, 72, kph, 0);
    EXPECT_NEAR(car.Circuit.Track()->S, 20 * TestCar::Dt, 1e-9);
}

/// It stopped in the gravel, and its driver steers back to the road.
TEST(Circuit, AStuckCarDrivesAwayInDriftMode) {
    TestBench car;
    AppTrackState track = Straight();
    track.PosY = 15;
    track.GravelLeft.assign(track.GravelLeft.size(), true);
    track.Surface = 3;
    track.Drift = true;
    track.SteerInput = -1;
    car.Circuit.Enter(track);
    car.State.Controls.Gear = 1;
    car.State.Rpm = 4000;
    for (int i = 0; i < 4 * 240; ++i) car.Driveline.Update(TestCar::Dt, 4000, 850, 7000, 1);
    EXPECT_GT(car.State.Drivetrain.SpeedKph, 15);
}

/// However hard the driver steers, the tyres keep a little for power and brakes.
TEST(Circuit, FullSteeringLeavesSomeGrip) {
    for (const double kph : {60, 120, 240}) {
        TestBench car;
        AppTrackState track = Straight();
        track.SteerInput = track.SteerState = 1;
        car.Circuit.Enter(track);
        const CircuitInput input{.SpeedKph = kph, .GripMs2 = 9};
        car.Circuit.Forces(TestCar::Dt, input);
        car.Circuit.Advance(TestCar::Dt, kph, kph, 0);
        const CircuitForces left = car.Circuit.Forces(TestCar::Dt, input);
        EXPECT_NEAR(car.Circuit.Track()->GripUse, 0.92, 1e-6) << kph;
        EXPECT_NEAR(left.Traction, 0.392, 0.001) << kph;
        EXPECT_NEAR(left.Brake, 0.49, 0.001) << kph;
    }
}

TEST(Circuit, GroundsBesideTheRoad) {
    const struct {
        double Offset;
        int Surface;
        bool Off;
    } cases[] = {{5.9, 0, false}, {6.9, 1, false}, {7.5, 2, false}, {7.7, 2, true}, {10.1, 3, true}, {-10.1, 2, true}};
    for (const auto& [offset, surface, off] : cases) {
        TestBench car;
        AppTrackState track = Straight();
        track.PosY = offset;
        track.GravelLeft.assign(200, true);
        car.Circuit.Enter(track);
        car.Circuit.Advance(TestCar::Dt, 0, 0, 0);
        EXPECT_EQ(car.Circuit.Track()->Surface, surface) << offset;
        EXPECT_EQ(car.Circuit.Track()->Off, off) << offset;
    }
}

/// At 20 m/s over the line, which the car passes 50 ms before the step ends.
TEST(Circuit, CountsOnlyWholeCleanLaps) {
    const struct {
        double DrivenM;
        int Offs;
        double BestMs;
        int Laps;
        double NewBestMs;
        const char* Said;
    } cases[] = {{626, 0, 0, 1, 59951, "冲线！第 1 圈 0:59.951 · 最佳圈速\n"},
                 {626, 0, 59000, 1, 59000, "冲线！第 1 圈 0:59.951\n"},
                 {626, 1, 70000, 1, 70000, "冲线！第 1 圈 0:59.951 · 冲出过赛道，不计入最佳\n"},
                 {300, 0, 70000, 0, 70000, ""}};
    for (const auto& [driven, offs, best, laps, newBest, said] : cases) {
        TestBench car;
        AppTrackState track = Circuit::Read(TestTrack(628, 2 * std::numbers::pi / 628, false));
        track.Index = 627;
        track.PosX = track.X[627];
        track.PosY = track.Y[627];
        track.Psi = track.Heading[627];
        track.S = 627;
        track.Progress = driven;
        track.Timing = true;
        track.LapOffs = offs;
        track.BestLapMs = best;
        car.Circuit.Enter(track);
        car.Said();
        car.Circuit.Advance(0.1, 72, 72, 60001);
        EXPECT_EQ(car.Circuit.Track()->Lap, laps) << driven;
        EXPECT_NEAR(car.Circuit.Track()->BestLapMs, newBest, 0.5) << driven;
        EXPECT_EQ(car.Said(), said);
    }
}

/// 50 m before a bend that can be taken at 20.8 m/s.
TEST(Circuit, BadBrakesLowerTheLimitAheadOfABend) {
    for (const auto& [brakes, limitMs] : std::initializer_list<std::pair<double, double>>{{100, 32.31}, {50, 27.16}}) {
        TestBench car;
        AppTrackState track = Circuit::Read(TestTrack(400, 0, false));
        std::fill(track.Curvature.begin() + 300, track.Curvature.end(), 0.02);
        car.Circuit.Enter(track);
        car.Config.Transmission.BrakeForce = brakes;
        car.Brakes.BeginStep();
        car.Circuit.Forces(TestCar::Dt, {.GripMs2 = 9.81});
        EXPECT_NEAR(car.Circuit.Track()->EnvelopeMs[250], limitMs, 0.01);
    }
}

TEST(Circuit, WritesLapTimes) {
    for (const auto& [ms, text] : std::initializer_list<std::pair<double, const char*>>{{83456.4, "1:23.456"},
                                                                                        {59999.5, "1:00.000"},
                                                                                        {61234.5, "1:01.234"},
                                                                                        {5000, "0:05.000"},
                                                                                        {0, "--:--.---"},
                                                                                        {JsMath::NaN, "--:--.---"}})
        EXPECT_EQ(Circuit::LapText(ms), text);
}

/// The turn that the car is in carries over into the slide.
TEST(Drift, BeginsInTheTurn) {
    TestBench car;
    AppTrackState track = Straight();
    track.LatAccel = 5;
    car.Circuit.Enter(track);
    car.Circuit.SetDrift(true, 72);
    EXPECT_DOUBLE_EQ(car.Circuit.Slide()->YawRate, 0.25);
    EXPECT_DOUBLE_EQ(car.Circuit.Slide()->DriftWheelMs, 20);
}

TEST(Drift, LastsUntilTheCarIsStraight) {
    const struct {
        double Kph, Slip;
        bool Drifts;
    } cases[] = {{72, 0.3, true}, {72, 0.05, false}, {3, 0.3, false}};
    for (const auto& [kph, slip, drifts] : cases) {
        TestBench car;
        AppTrackState track = Straight();
        track.Drift = track.DriftLeaving = true;
        track.Psi = 1;
        track.Slide.Slip = slip;
        car.Circuit.Enter(track);
        car.Circuit.BeginStep(kph);
        EXPECT_EQ(car.Circuit.Track()->Drift, drifts) << kph << " " << slip;
        EXPECT_DOUBLE_EQ(car.Circuit.Track()->Psi, drifts ? 1 : 1 - slip);  // it looks where it goes
    }
}

TEST(Drift, PaysForALongSlide) {
    const struct {
        double Run, Best, Slip;
        const char* Said;
        double Total;
    } cases[] = {{19.9, 0, 0, "", 100},
                 {20.4, 0, 0, "漂移 +20 · 最长的一段\n", 120},
                 {20.4, 20, 0, "漂移 +20\n", 120},
                 {300, 0, 1.3, "转过头了：这一段不计分\n", 100}};
    for (const auto& [run, best, slip, said, total] : cases) {
        TestBench car;
        DriftState state;
        state.Drifting = true;
        state.DriftRun = run;
        state.DriftBest = best;
        state.DriftTotal = 100;
        state.Slide.Slip = slip;
        Drift(car.Config, car.Events, state).Score(0.9, 20, true);
        EXPECT_EQ(car.Said(), said);
        EXPECT_EQ(state.DriftTotal, total) << run;
        EXPECT_EQ(state.DriftRun, 0) << run;
    }
}

TEST(Drift, TheHandbrakeLocksTheRearWheels) {
    TestBench car;
    DriftState state;
    state.Handbrake = true;
    Drift drift(car.Config, car.Events, state);
    for (int i = 0; i < 48; ++i) drift.Update(TestCar::Dt, {.SpeedMs = 20, .GripMs2 = 9});
    EXPECT_LT(state.Slide.DriftWheelMs, 0.2);
    EXPECT_GT(state.Slide.RearSlide, 0.9);
}

}  // namespace
}  // namespace Torvane::Physics
