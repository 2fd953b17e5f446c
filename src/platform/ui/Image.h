#pragma once

#include "platform/ui/Element.h"

namespace Torvane::Platform {

/// A solid texture of the graphics layer, stretched over the element's box. Nothing is drawn without one.
class Image : public Element {
public:
    explicit Image(std::string_view classes = {});
    /// 0 for none. The first row of a rendered picture is its lowest one.
    void SetTexture(std::uint32_t texture, bool rendered = true);
    std::uint32_t Texture() const { return _texture; }
    bool IsRendered() const { return _rendered; }

protected:
    std::uint32_t _texture = 0;
    bool _rendered = true;
};

}  // namespace Torvane::Platform
