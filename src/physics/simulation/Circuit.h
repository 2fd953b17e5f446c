#pragma once

#include <vector>

#include "physics/values/JsMath.h"
#include "physics/values/JsonValue.h"

namespace Torvane::Physics {

/// The circuit and the car on it. Headings run counter-clockwise from the x axis, offsets and curvature are
/// positive to the left.
struct AppTrackState {
    static constexpr double WheelbaseM = 2.6;                   ///< of the car, m
    static constexpr double SurfaceGrip[] = {1, 1, 0.6, 0.38};  ///< by Surface

    // The centre line, one entry a sample.
    std::vector<double> X, Y;                   ///< m
    std::vector<double> Heading;                ///< rad
    std::vector<double> Curvature;              ///< 1/m
    std::vector<double> EnvelopeMs;             ///< highest speed from which the next bends can be taken, m/s
    std::vector<double> ReachLeft, ReachRight;  ///< from the centre line to the wall, m
    std::vector<bool> GravelLeft, GravelRight;  ///< beyond the verge

    double LengthM = 0;     ///< m
    double StepM = 0;       ///< between samples, m
    double HalfWidthM = 0;  ///< of the road, m
    double KerbM = 0;       ///< m
    double VergeM = 0;      ///< m
    double RoadGrip = 1;
    double RoadDragMs2 = 0;    ///< m/s²
    double EnvelopeGrip = 0;   ///< the grip that the envelope was built for, m/s²
    double EnvelopeBrake = 1;  ///< the brakes that it was built for
    bool Endless = false;      ///< a straight without end or laps

    double OdoM = 0;        ///< m
    double TopKph = 0;      ///< km/h
    double PosX = 0;        ///< m
    double PosY = 0;        ///< m
    double Psi = 0;         ///< heading of the car, rad
    int Index = 0;          ///< nearest sample
    double S = 0;           ///< along the centre line, m
    double Offset = 0;      ///< from the centre line, m
    double SteerInput = 0;  ///< -1..1
    double SteerState = 0;  ///< as fast as hands can turn, -1..1
    double SteerAngle = 0;  ///< of the front wheels, rad
    bool Reverse = false;
    double LatAccel = 0;  ///< m/s²
    int Surface = 0;      ///< 0 road, 1 kerb, 2 verge, 3 gravel
    bool Off = false;
    bool Wall = false;
    bool WrongWay = false;
    double ImpactMs = 0;   ///< speed that an impact has yet to take, m/s
    double WallS = 0;      ///< s
    double WrongWayS = 0;  ///< s

    int Lap = 0;
    bool Timing = false;
    double LapStartMs = 0;  ///< ms
    double LapMs = 0;       ///< ms
    double LastLapMs = 0;   ///< ms
    double BestLapMs = 0;   ///< 0 is none, ms
    double Progress = 0;    ///< in this lap, m
    int LapOffs = 0;        ///< how often the car left the track in this lap
    int LastLapOffs = 0;
    double GripUse = 0;   ///< 1 is the limit
    double Curve = 0;     ///< curvature at the car, 1/m
    double LimitKph = 0;  ///< envelope at the car, km/h
    double GripMs2 = 0;   ///< m/s²

    bool Drift = false;
    bool DriftLeaving = false;  ///< switched off, but the car still slides
    bool Handbrake = false;

    /// The sliding car.
    struct SlideState {
        double Slip = 0;           ///< between heading and travel, rad
        double YawRate = 0;        ///< rad/s
        double SlipRate = 0;       ///< rad/s
        double RearUse = 0;        ///< slip of the rear wheels over the best slip
        double Loose = 0;          ///< how far the rear broke away, 0..1
        double Pulled = 0;         ///< memory of the handbrake, 0..1
        double SpinFront = 0;      ///< wheel speed above ground speed, m/s
        double SpinRear = 0;       ///< m/s
        double RearSlide = 0;      ///< smoke and marks, 0..1
        double DriftWheelMs = 0;   ///< surface speed of the driven wheels, m/s
        double DriftAccelMs2 = 0;  ///< m/s²
        double DriftDriveN = 0;    ///< N
    };
    SlideState Slide;

    // What the drivetrain tells the drift model.
    double DriftAskN = 0;                       ///< N
    double DriftEngineBrakeN = 0;               ///< N
    double DriftMassKg = 1500;                  ///< kg
    double DriftDriveFront = 0;                 ///< share of the drive, 0..1
    double DriftFrontShare = 0.54;              ///< share of the weight, 0..1
    double DriftCgHeight = 0.2;                 ///< over the wheelbase
    double DriftTopWheelMs = JsMath::Infinity;  ///< m/s

    bool Drifting = false;
    double DriftRun = 0;    ///< points of the slide under way
    double DriftTotal = 0;  ///< points
    double DriftBest = 0;   ///< points
    double DriftPause = 0;  ///< s

    /// The drift model drives the car.
    bool Slides() const { return Drift && !Reverse; }
    /// The slide under way earns nothing.
    void VoidDrift();
    /// Without the lists.
    JsonValue ToJson() const;
    template <class Self, class Visitor>
    static void Members(Self& self, Visitor& member);
};

}  // namespace Torvane::Physics
