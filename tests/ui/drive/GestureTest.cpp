#include <gtest/gtest.h>

#include "ui/drive/TouchGestureRecognizer.h"

namespace Torvane::UI {

namespace {

using Platform::Point;
using enum Platform::TouchPhase;

struct Gestures : testing::Test {
    TouchGestureRecognizer Fingers;
    double Time = 0;

    void Frame(std::initializer_list<TouchSample> samples, double seconds = 0.016) {
        Time += seconds;
        Fingers.Process({samples.begin(), samples.size()}, Time);
    }
    /// True when it completed a double tap.
    bool Tap(Point place, double seconds = 0.1, Point moved = {}, Platform::TouchPhase end = Ended) {
        Frame({{0, place, Began}}, 0.1);
        Frame({{0, place + moved, end}}, seconds);
        return Fingers.Reset;
    }
};

TEST_F(Gestures, OneFingerTurns) {
    Frame({{3, {100, 100}, Began}});
    EXPECT_EQ(Fingers.Orbit, Point{});
    Frame({{3, {110, 95}, Moved}});
    EXPECT_EQ(Fingers.Orbit, (Point{10, -5}));
    Frame({{3, {110, 95}, Stationary}});
    EXPECT_EQ(Fingers.Orbit, Point{});
}

TEST_F(Gestures, TwoFingersZoomAndShift) {
    Frame({{0, {100, 100}, Began}, {1, {200, 100}, Began}});
    Frame({{0, {87.5f, 100}, Moved}, {1, {212.5f, 100}, Moved}});
    EXPECT_FLOAT_EQ(Fingers.Zoom, 0.8f);
    EXPECT_EQ(Fingers.Pan, Point{});
    Frame({{0, {97.5f, 100}, Moved}, {1, {222.5f, 100}, Moved}, {2, {0, 0}, Began}});
    EXPECT_EQ(Fingers.Zoom, 1);
    EXPECT_EQ(Fingers.Pan, (Point{10, 0}));
    EXPECT_EQ(Fingers.FingerCount(), 2);
}

TEST_F(Gestures, TheViewStaysWhenOneOfTwoFingersLifts) {
    Frame({{0, {100, 100}, Began}, {1, {200, 100}, Began}});
    Frame({{0, {100, 100}, Ended}, {1, {230, 100}, Moved}});
    EXPECT_EQ(Fingers.Orbit, Point{});
    Frame({{1, {235, 100}, Moved}});
    EXPECT_EQ(Fingers.Orbit, (Point{5, 0}));
}

TEST_F(Gestures, DoubleTapResetsOnce) {
    EXPECT_FALSE(Tap({50, 50}));
    EXPECT_TRUE(Tap({60, 60}));
    EXPECT_FALSE(Tap({60, 60})) << "The third tap begins a new pair";
    EXPECT_TRUE(Tap({60, 60}));
}

TEST_F(Gestures, WhatIsNoTap) {
    EXPECT_FALSE(Tap({50, 50}));
    EXPECT_FALSE(Tap({50, 50}, 0.31));
    EXPECT_FALSE(Tap({50, 50}));
    EXPECT_FALSE(Tap({50, 50}, 0.05, {13, 0}));
    EXPECT_FALSE(Tap({50, 50}, 0.05, {}, Cancelled));
    Frame({{0, {50, 50}, Began}, {1, {90, 50}, Began}}, 0.01);
    Frame({{0, {50, 50}, Ended}, {1, {90, 50}, Ended}}, 0.01);
    EXPECT_FALSE(Fingers.Reset) << "Two fingers together";
    EXPECT_FALSE(Tap({150, 50})) << "Too far from the first one";
}

TEST_F(Gestures, AFingerThatIsNoLongerReportedIsGone) {
    Frame({{0, {50, 50}, Began}});
    Frame({});
    EXPECT_FALSE(Fingers.Active());
    EXPECT_FALSE(Tap({50, 50})) << "It was no tap";
}

TEST_F(Gestures, TheOwnerDecidesWhereFingersCount) {
    Fingers.StartsGesture = [](Point place) { return place.X < 100; };
    Fingers.JoinsGesture = [](Point place) { return place.X < 130; };
    Frame({{0, {120, 0}, Began}});
    EXPECT_FALSE(Fingers.Active());
    Frame({{0, {50, 0}, Moved}, {1, {50, 0}, Began}, {2, {120, 0}, Began}});
    EXPECT_FALSE(Fingers.Owns(0));
    EXPECT_TRUE(Fingers.Owns(1) && Fingers.Owns(2));
}

}  // namespace

}  // namespace Torvane::UI
