#pragma once

#include <cmath>
#include <cstdint>

namespace Torvane::Platform {

/// A place in points: x to the right, y downwards.
struct Point {
    float X = 0, Y = 0;

    friend Point operator+(Point a, Point b) { return {a.X + b.X, a.Y + b.Y}; }
    friend Point operator-(Point a, Point b) { return {a.X - b.X, a.Y - b.Y}; }
    friend Point operator*(Point a, float f) { return {a.X * f, a.Y * f}; }
    friend bool operator==(Point, Point) = default;
    float Length() const { return std::sqrt(X * X + Y * Y); }
};

inline float Dot(Point a, Point b) { return a.X * b.X + a.Y * b.Y; }
/// Positive when b lies clockwise from a.
inline float Cross(Point a, Point b) { return a.X * b.Y - a.Y * b.X; }

struct Rect {
    float X = 0, Y = 0, Width = 0, Height = 0;

    float Right() const { return X + Width; }
    float Bottom() const { return Y + Height; }
    /// The left and upper edges belong to the rectangle, the right and lower ones don't.
    bool Contains(Point p) const { return p.X >= X && p.Y >= Y && p.X < Right() && p.Y < Bottom(); }
    friend bool operator==(const Rect&, const Rect&) = default;
};

/// Straight alpha, each channel 0 to 1, sRGB values.
struct Color {
    float R = 0, G = 0, B = 0, A = 1;

    /// 0xRRGGBB
    static constexpr Color Hex(std::uint32_t rgb, float alpha = 1) {
        return {static_cast<float>(rgb >> 16 & 255) / 255, static_cast<float>(rgb >> 8 & 255) / 255,
                static_cast<float>(rgb & 255) / 255, alpha};
    }
    constexpr Color WithAlpha(float alpha) const { return {R, G, B, alpha}; }
    friend bool operator==(const Color&, const Color&) = default;
};

/// A colour as the drawn meshes hold it.
struct Color32 {
    std::uint8_t R = 255, G = 255, B = 255, A = 255;

    Color32() = default;
    constexpr Color32(std::uint8_t r, std::uint8_t g, std::uint8_t b, std::uint8_t a) : R(r), G(g), B(b), A(a) {}
    /// Clamped, to the nearest step.
    Color32(const Color& color) : R(Byte(color.R)), G(Byte(color.G)), B(Byte(color.B)), A(Byte(color.A)) {}
    friend bool operator==(Color32, Color32) = default;

private:
    static std::uint8_t Byte(float channel) {
        return channel >= 1 ? 255 : channel > 0 ? static_cast<std::uint8_t>(channel * 255 + 0.5f) : 0;
    }
};

/// x' = A x + C y + X, y' = B x + D y + Y
struct Transform {
    float A = 1, B = 0, C = 0, D = 1, X = 0, Y = 0;

    Point Apply(Point p) const { return {A * p.X + C * p.Y + X, B * p.X + D * p.Y + Y}; }
    /// First the other transform, then this one.
    Transform operator*(const Transform& first) const;
    /// A transform that loses a dimension has no inverse: everything then goes to the origin.
    Transform Inverse() const;
    friend bool operator==(const Transform&, const Transform&) = default;
};

}  // namespace Torvane::Platform
