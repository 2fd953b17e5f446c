#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

namespace Torvane::Platform {

/// Whole pixels of the screen, without the right column and the lower row.
struct PixelBox {
    int Left = 0, Top = 0, Right = 0, Bottom = 0;

    bool IsEmpty() const { return Left >= Right || Top >= Bottom; }
    std::int64_t Size() const { return IsEmpty() ? 0 : std::int64_t{Right - Left} * (Bottom - Top); }
    bool Meets(const PixelBox& other) const {
        return Left < other.Right && other.Left < Right && Top < other.Bottom && other.Top < Bottom;
    }
    bool Holds(const PixelBox& other) const {
        return Left <= other.Left && Top <= other.Top && Right >= other.Right && Bottom >= other.Bottom;
    }
    friend bool operator==(const PixelBox&, const PixelBox&) = default;
};

/// A few boxes that together hold everything that was added, and not much else.
class PixelArea {
public:
    void Clear() { _count = 0; }
    void Add(PixelBox box);
    std::span<const PixelBox> Boxes() const { return {_boxes.data(), _count}; }

private:
    std::array<PixelBox, 8> _boxes;
    std::size_t _count = 0;
};

}  // namespace Torvane::Platform
