#pragma once

#include <cstdint>
#include <filesystem>
#include <glm/vec4.hpp>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/Text.h"

namespace Torvane::Platform {

/// Values that every shader may read by name. They last until they are set again.
class ShaderGlobals {
public:
    using Id = std::uint32_t;

    /// The number of a name, the same for the whole run.
    Id Find(std::string_view name);
    void Set(Id id, const glm::vec4& value) { SetArray(id, {&value, 1}); }
    void SetArray(Id id, std::span<const glm::vec4> values);
    void SetTexture(Id id, std::uint32_t texture, bool cube);
    void Set(std::string_view name, const glm::vec4& value) { Set(Find(name), value); }
    void SetArray(std::string_view name, std::span<const glm::vec4> values) { SetArray(Find(name), values); }
    void SetTexture(std::string_view name, std::uint32_t texture, bool cube) { SetTexture(Find(name), texture, cube); }

private:
    friend class Shader;
    struct Entry {
        Text Name;
        std::vector<glm::vec4> Values;
        std::uint32_t Texture = 0;
        bool Cube = false;
        std::uint64_t Version = 0;
    };
    std::vector<Entry> _entries;
    std::unordered_map<Text, Id, TextHash, std::equal_to<>> _ids;
    std::uint64_t _version = 0;
};

/// A program made from the file NAME.glsl: its part under `#ifdef VERTEX` and its part under `#ifdef FRAGMENT`.
/// Further definitions select variants; `#include "file"` takes in another file of the folder.
class Shader {
public:
    /// The shader in a file; null when that is missing. Throws with the compiler's report when it does not compile.
    static std::shared_ptr<Shader> Load(const std::filesystem::path& folder, std::string_view name,
                                        std::string_view definitions = {});
    ~Shader();

    const Text& Name() const { return _name; }
    /// Makes it current and hands it the globals that changed since its last use.
    void Use(const ShaderGlobals& globals);
    /// -1 when the program does not read it. An array's name is that of its first element without brackets.
    int Location(std::string_view uniform) const;
    /// The unit of a texture that is set for each draw; -1 when the program does not read it.
    int TextureUnit(std::string_view sampler) const;

private:
    struct Uniform {
        int Location;
        int Size;
        int Unit;  // of a texture, else -1
        std::uint64_t Seen = 0;
    };
    struct GlobalUniform {
        ShaderGlobals::Id Id;
        Uniform* Into;
    };

    Text _name;
    std::uint32_t _program = 0;
    std::unordered_map<Text, Uniform, TextHash, std::equal_to<>> _uniforms;
    std::vector<GlobalUniform> _globals;
    std::size_t _knownGlobals = 0;
};

}  // namespace Torvane::Platform
