#pragma once

#include <cstdint>

#include "platform/ui/Types.h"

namespace Torvane::Platform {

/// A length in points, in percent of the parent (or, for a translation, of the element itself), or automatic.
struct Length {
    enum class Unit : std::uint8_t { Points, Percent, Auto };
    float Value = 0;
    Unit In = Unit::Auto;

    constexpr Length() = default;
    constexpr Length(float points) : Value(points), In(Unit::Points) {}
    constexpr Length(float value, Unit unit) : Value(value), In(unit) {}
    bool IsAuto() const { return In == Unit::Auto; }
    /// NaN for an automatic length.
    float Resolve(float whole) const;
    friend bool operator==(Length, Length) = default;
};
constexpr Length Percent(float value) { return {value, Length::Unit::Percent}; }

enum class Display : std::uint8_t { Flex, None };
enum class Position : std::uint8_t { Relative, Absolute };
enum class FlexDirection : std::uint8_t { Column, Row, ColumnReverse, RowReverse };
enum class Align : std::uint8_t { Auto, Start, Center, End, Stretch, Baseline };
enum class Justify : std::uint8_t { Start, Center, End, SpaceBetween, SpaceAround };
enum class TextAlign : std::uint8_t { Left, Center, Right };
enum class VerticalAlign : std::uint8_t { Top, Middle, Bottom };

/// One value for each side of a box.
template <class T>
struct Sides {
    T Left{}, Top{}, Right{}, Bottom{};
    friend bool operator==(const Sides&, const Sides&) = default;
};

struct BoxShadow {
    float X = 0, Y = 0, Blur = 0;
    Platform::Color Color{0, 0, 0, 0};
    friend bool operator==(const BoxShadow&, const BoxShadow&) = default;
};

/// Two colours along an angle in degrees; 180 runs from the top to the bottom.
struct Gradient {
    Platform::Color From{0, 0, 0, 0}, To{0, 0, 0, 0};
    float Angle = 180;
    bool Set = false;
    friend bool operator==(const Gradient&, const Gradient&) = default;
};

/// Everything that the style sheet and the inline styles come to for one element.
struct ComputedStyle {
    // Layout
    Platform::Display Display = Display::Flex;
    Platform::Position Position = Position::Relative;
    FlexDirection Direction = FlexDirection::Column;
    bool Wrap = false;
    float Grow = 0, Shrink = 1;
    Length Basis;
    Align AlignItems = Align::Stretch, AlignSelf = Align::Auto, AlignContent = Align::Start;
    Platform::Justify Justify = Justify::Start;
    float RowGap = 0, ColumnGap = 0;
    Length Width, Height, MinWidth, MinHeight, MaxWidth, MaxHeight;
    Sides<Length> Inset;
    Sides<Length> Margin{0.0f, 0.0f, 0.0f, 0.0f};
    Sides<Length> Padding{0.0f, 0.0f, 0.0f, 0.0f};
    Sides<float> BorderWidth;
    bool ClipsChildren = false;

    // Look
    Color Background{0, 0, 0, 0};
    Gradient BackgroundGradient;
    Sides<Color> BorderColor{{0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}, {0, 0, 0, 0}};
    /// Top left, top right, bottom right, bottom left.
    float Radius[4] = {0, 0, 0, 0};
    BoxShadow Shadow;
    float Opacity = 1;
    bool Visible = true;

    // Transform, applied after layout about the origin
    Length TranslateX{0.0f}, TranslateY{0.0f};
    float ScaleX = 1, ScaleY = 1;
    /// In degrees, clockwise.
    float Rotate = 0;
    Length OriginX = Percent(50), OriginY = Percent(50);

    // Text, inherited
    Color TextColor{1, 1, 1, 1};
    float FontSize = 14;
    bool Bold = false;
    /// Digits of one width.
    bool TabularDigits = false;
    /// In em.
    float LetterSpacing = 0;
    /// In em; 0 takes the font's own.
    float LineHeight = 0;
    Platform::TextAlign TextAlign = TextAlign::Left;
    Platform::VerticalAlign VerticalAlign = VerticalAlign::Top;
    bool WrapText = false;
    /// Cuts a line that is too long with "…".
    bool Ellipsis = false;

    friend bool operator==(const ComputedStyle&, const ComputedStyle&) = default;
};

/// What code may set on a single element; it beats the style sheet until it is cleared.
enum class StyleProperty : std::uint8_t {
    Display,   // Display
    Visible,   // 0 or 1
    Position,  // Position
    Left,
    Top,
    Right,
    Bottom,
    Width,
    Height,
    MarginTop,
    PaddingLeft,
    PaddingTop,
    PaddingRight,
    PaddingBottom,
    FontSize,
    Opacity,
    TranslateX,
    TranslateY,
    ScaleX,
    ScaleY,
    Rotate,  // degrees
    Count,
};

}  // namespace Torvane::Platform
