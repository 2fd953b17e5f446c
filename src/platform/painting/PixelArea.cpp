#include "platform/painting/PixelArea.h"

#include <algorithm>
#include <limits>

namespace Torvane::Platform {

namespace {

/// Painting so many pixels in vain costs as much as another box.
constexpr std::int64_t WorthABox = 4096;

PixelBox Around(const PixelBox& a, const PixelBox& b) {
    return {std::min(a.Left, b.Left), std::min(a.Top, b.Top), std::max(a.Right, b.Right), std::max(a.Bottom, b.Bottom)};
}

}  // namespace

void PixelArea::Add(PixelBox box) {
    if (box.IsEmpty() || std::ranges::any_of(Boxes(), [&](const PixelBox& each) { return each.Holds(box); })) return;
    // Joined with one box it may come close to another.
    while (_count > 0) {
        std::size_t nearest = 0;
        std::int64_t least = std::numeric_limits<std::int64_t>::max();
        for (std::size_t i = 0; i < _count; ++i) {
            const std::int64_t wasted = Around(_boxes[i], box).Size() - _boxes[i].Size() - box.Size();
            if (wasted < least) least = wasted, nearest = i;
        }
        if (least > WorthABox && _count < _boxes.size()) break;
        box = Around(_boxes[nearest], box);
        _boxes[nearest] = _boxes[--_count];
    }
    _boxes[_count++] = box;
}

}  // namespace Torvane::Platform
