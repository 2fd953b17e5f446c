#include "runtime/TrackLayout.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "base/Angles.h"
#include "base/Rounding.h"
#include "physics/simulation/VehicleModel.h"

namespace Torvane::Runtime {

namespace {

constexpr double Endlessly = std::numeric_limits<double>::infinity();

std::vector<TrackLayout> MakeAll() {
    constexpr auto S = TrackLayout::Segment::S;
    constexpr auto A = TrackLayout::Segment::A;
    const TrackLayout::Segment grid = S(TrackLayout::GridStraightM);
    std::vector<TrackLayout> all;
    all.emplace_back("mixed", "综合赛道", "650 m 大直道、左右直角弯、发卡弯、S 弯和高速长弯",
                     std::vector{S(490), A(40, 90), S(150), A(30, -90), S(120), A(20, 180), S(250), A(80, -50), A(80, 50),
                                 S(392.4329), A(120, 90), S(152.154), A(45, 90), grid});
    all.emplace_back("street", "街道赛道", "直角弯一个接一个，左右都有，尽头一个很紧的发卡弯",
                     std::vector{S(260), A(25, -90), S(110), A(25, 90), S(130), A(28, 90), S(402.923), A(16, 180), S(120),
                                 A(22, -90), S(260), A(60, -30), A(60, 30), S(259), A(25, 90), S(90), A(30, 90), grid});
    all.emplace_back("fast", "高速赛道", "800 m 大直道、高速弯、后直道上的左右减速弯和一个发卡弯",
                     std::vector{S(640), A(100, 90), S(180), A(60, 90), S(569.6223), A(50, -35), A(50, 70), A(50, -35), S(300),
                                 A(80, -60), S(150), A(25, 180), S(507.9572), A(90, 60), grid});
    all.emplace_back("oval", "大直道", "两条 2 公里的大直道，两头是半径 350 m 的大弯：拉极速用",
                     std::vector{S(1840), A(350, 180), S(2000), A(350, 180), grid});
    all.emplace_back("dirt", "泥地赛道", "土路，抓地只有柏油的六成：早刹车、慢进弯，540 m 的斜向长直线可以放开跑",
                     std::vector{S(220), A(70, 80), S(260.9793), A(45, -70), S(90), A(60, 110), S(120), A(55, 100), S(537.7539),
                                 A(40, -60), S(110), A(50, 120), S(140), A(80, 80), grid},
                     TrackLayout::Ground::Dirt);
    all.emplace_back(
        "drift", "漂移赛道", "专门练漂移：23 个弯连着来，直道很短，有两个发卡弯；进场自动打开漂移模式",
        std::vector{S(110),      A(60, -45), A(60, 90), A(60, -45), S(20.964),  A(80, 100),  A(50, 80),  S(54.036), A(55, 45),
                    S(30),       A(55, -90), S(30),     A(55, 45),  S(54.036),  A(32, -180), S(40.964),  A(55, 60), S(25),
                    A(55, -120), S(25),      A(55, 60), S(30.964),  A(40, 90),  S(48.713),   A(40, 90),  S(49.036), A(60, -45),
                    A(60, 90),   A(60, -45), S(54.036), A(50, -50), A(75, 140), S(41.287),   A(40, -90), S(49.036), A(35, 180),
                    S(30.964),   A(40, -90), S(46.287), A(60, 90),  S(90)});
    all.emplace_back("endless", "无限直道", "一条没有尽头的大直道：想跑多远跑多远，看跑了多少公里、最快多少",
                     std::vector{S(TrackLayout::EndlessPeriodM)});
    return all;
}

int Windows(double metres, double step) { return std::max(1, static_cast<int>(RoundHalfEven(metres / step))); }

}  // namespace

double TrackLayout::Segment::ArcLength() const {
    return IsArc() ? std::fabs(AngleDeg) * std::numbers::pi / 180 * Radius : Length;
}

std::span<const TrackLayout> TrackLayout::All() {
    static const std::vector<TrackLayout> all = MakeAll();
    return all;
}

const TrackLayout& TrackLayout::ById(std::string_view id) {
    const auto all = All();
    const auto found = std::find_if(all.begin(), all.end(), [&](const TrackLayout& layout) { return layout.Id == id; });
    return found == all.end() ? all.front() : *found;
}

TrackLayout::TrackLayout(Text id, Text name, Text description, std::vector<Segment> segments, Ground surface)
    : Id(std::move(id)),
      Name(std::move(name)),
      Description(std::move(description)),
      Endless(Id == "endless"),
      Surface(surface),
      Segments(std::move(segments)),
      TightestRadiusM(Endlessly) {
    Measure();
    Sample();
    SmoothCurvature();
}

void TrackLayout::Measure() {
    double straight = 0;
    for (const Segment& segment : Segments) {
        LengthM += segment.ArcLength();
        if (segment.IsArc()) {
            TightestRadiusM = std::min(TightestRadiusM, segment.Radius);
            ++(segment.AngleDeg > 0 ? LeftCorners : RightCorners);
            straight = 0;
        } else {
            straight += segment.Length;
            LongestStraightM = std::max(LongestStraightM, straight);
        }
    }
    if (!Segments.front().IsArc() && !Segments.back().IsArc())
        LongestStraightM = std::max(LongestStraightM, Segments.front().Length + Segments.back().Length);
    if (Endless) LongestStraightM = Endlessly;
    Samples = static_cast<int>(RoundHalfEven(LengthM));
    StepM = LengthM / Samples;
}

void TrackLayout::Sample() {
    double x0 = 0, y0 = 0, theta = 0, start = 0;
    const auto place = [&](double x, double y, double heading, double curvature) {
        X.push_back(static_cast<float>(x));
        Y.push_back(static_cast<float>(y));
        Heading.push_back(static_cast<float>(heading));
        Curvature.push_back(curvature);
        MinX = std::min(MinX, X.back());
        MaxX = std::max(MaxX, X.back());
        MinY = std::min(MinY, Y.back());
        MaxY = std::max(MaxY, Y.back());
    };
    for (const Segment& segment : Segments) {
        const double length = segment.ArcLength(), r = segment.Radius, side = segment.AngleDeg > 0 ? 1 : -1;
        const double cx = x0 - side * r * std::sin(theta), cy = y0 + side * r * std::cos(theta);
        const auto onArc = [&](double angle) {
            return std::pair(cx + side * r * std::sin(angle), cy - side * r * std::cos(angle));
        };
        // A sample exactly at a segment's end belongs to the next one.
        while (static_cast<int>(X.size()) < Samples && static_cast<double>(X.size()) * StepM < start + length) {
            const double d = static_cast<double>(X.size()) * StepM - start;
            if (segment.IsArc()) {
                const double angle = theta + side * d / r;
                const auto [x, y] = onArc(angle);
                place(x, y, angle, side / r);
            } else {
                place(x0 + std::cos(theta) * d, y0 + std::sin(theta) * d, theta, 0);
            }
        }
        if (segment.IsArc()) {
            theta += side * std::fabs(segment.AngleDeg) * std::numbers::pi / 180;
            std::tie(x0, y0) = onArc(theta);
        } else {
            x0 += std::cos(theta) * length;
            y0 += std::sin(theta) * length;
        }
        start += length;
    }
    ClosureErrorM = Endless ? 0 : std::sqrt(x0 * x0 + y0 * y0);
}

void TrackLayout::SmoothCurvature() {
    const int w = Windows(TurnInM, StepM);
    const std::vector<double> raw = Curvature;
    for (int j = 0; j < Samples; ++j) {
        double sum = 0, weights = 0;
        for (int k = -w; k <= w; ++k) {
            const double weight = w - std::abs(k) + 1;
            sum += raw[static_cast<std::size_t>((j + k + Samples) % Samples)] * weight;
            weights += weight;
        }
        Curvature[static_cast<std::size_t>(j)] = sum / weights;
    }
}

double TrackLayout::SlowestCornerKph(double mu) const { return std::sqrt(mu * Physics::Gravity * TightestRadiusM) * 3.6; }

TrackLayout::Pose TrackLayout::At(double s) const {
    if (Endless) return {static_cast<float>(s), 0, 0};
    const double u = s / StepM, whole = std::floor(u);
    double wrapped = std::fmod(whole, Samples);
    if (wrapped < 0) wrapped += Samples;
    const auto b = static_cast<std::size_t>(wrapped), n = b + 1 == X.size() ? 0 : b + 1;
    const auto f = static_cast<float>(u - whole);
    float turn = Heading[n] - Heading[b];
    if (turn > Pi) turn -= TwoPi;
    if (turn <= -Pi) turn += TwoPi;
    return {X[b] + (X[n] - X[b]) * f, Y[b] + (Y[n] - Y[b]) * f, Heading[b] + turn * f};
}

const TrackLayout::Surroundings& TrackLayout::Around() const {
    std::call_once(_survey->Once, [this] { _survey->Result = Survey(); });
    return _survey->Result;
}

TrackLayout::Surroundings TrackLayout::Survey() const {
    constexpr double KerbCurvature = 1.0 / 160, GravelCurvature = 1.0 / 220;
    constexpr double Barrier = HalfWidthM + BarrierBeyondEdgeM, OtherRoadM = 70, AlongM = 150;
    const int n = Samples, kerb = Windows(8, StepM);
    const int back = static_cast<int>(RoundHalfEven(60 / StepM)), ahead = static_cast<int>(RoundHalfEven(10 / StepM));
    const auto at = [n](int i) { return static_cast<std::size_t>((i % n + n) % n); };

    Surroundings around;
    for (int i = 0; i < n; ++i) {
        double sharpest = 0;
        for (int k = i - kerb; k <= i + kerb; ++k) sharpest = std::max(sharpest, std::fabs(Curvature[at(k)]));
        around.Kerb.push_back(sharpest > KerbCurvature);
        // Cars leave a bend on its outside, from the turn-in on.
        bool gravelLeft = false, gravelRight = false;
        for (int k = i - back; k <= i + ahead; ++k) {
            gravelLeft |= Curvature[at(k)] < -GravelCurvature;
            gravelRight |= Curvature[at(k)] > GravelCurvature;
        }
        around.GravelLeft.push_back(gravelLeft);
        around.GravelRight.push_back(gravelRight);

        // Half way to the nearest other stretch of road, on each side.
        const std::size_t here = static_cast<std::size_t>(i);
        const double x = static_cast<double>(X[here]), y = static_cast<double>(Y[here]), h = static_cast<double>(Heading[here]);
        const double cosine = std::cos(h), sine = std::sin(h);
        double left = std::numeric_limits<double>::max(), right = left;
        for (int k = 0; k < n; k += 2) {
            const int apart = std::abs(k - i);
            const auto there = static_cast<std::size_t>(k);
            // Nearby it is this very stretch, unless it comes back after a hairpin.
            if (std::min(apart, n - apart) * StepM < AlongM && std::cos(static_cast<double>(Heading[there]) - h) > -0.9) continue;
            const double dx = static_cast<double>(X[there]) - x, dy = static_cast<double>(Y[there]) - y;
            const double squared = dx * dx + dy * dy;
            if (squared > OtherRoadM * OtherRoadM) continue;
            double& side = cosine * dy - sine * dx > 0 ? left : right;
            side = std::min(side, std::sqrt(squared) / 2);
        }
        const double c = Curvature[here];
        const auto reach = [&](double nearest, double inside) {
            double room = std::min(Barrier, nearest - 0.4);
            if (inside > 0.0001) room = std::min(room, 0.85 / std::fabs(c));
            return room;
        };
        const double roomLeft = reach(left, c), roomRight = reach(right, -c);
        around.WallLeft.push_back(roomLeft >= Barrier - 0.001);
        around.WallRight.push_back(roomRight >= Barrier - 0.001);
        around.ReachLeft.push_back(static_cast<float>(std::max(9.0, roomLeft)));
        around.ReachRight.push_back(static_cast<float>(std::max(9.0, roomRight)));
    }
    return around;
}

}  // namespace Torvane::Runtime
