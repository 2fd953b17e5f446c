#include "platform/render/Material.h"

namespace Torvane::Platform {

void Material::Set(std::string_view name, const glm::vec4& value) {
    for (Value& known : Values)
        if (known.Name == name) {
            known.Number = value;
            return;
        }
    Values.push_back({Text(name), value});
}

}  // namespace Torvane::Platform
