#include "platform/ui/Image.h"

namespace Torvane::Platform {

Image::Image(std::string_view classes) : Element(classes) {}

void Image::SetTexture(std::uint32_t texture, bool rendered) {
    _texture = texture;
    _rendered = rendered;
    MarkDirty();
}

}  // namespace Torvane::Platform
