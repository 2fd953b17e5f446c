#pragma once

#include <filesystem>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "base/Text.h"
#include "platform/render/Shader.h"

namespace Torvane::Platform {

class Camera;

/// What all 3D views share while there is an OpenGL context: shader files, global shader values and the cameras.
/// The application makes it after the context and asks it for the pictures of each frame.
class Graphics {
public:
    explicit Graphics(std::filesystem::path shaderFolder);
    ~Graphics();
    /// The graphics device of this process; null without a context.
    static Graphics* Current();

    ShaderGlobals Globals;
    /// The shader in a file, shared among all who ask for it; null when the file is missing or faulty, which is logged.
    std::shared_ptr<Shader> LoadShader(std::string_view name, std::string_view definitions = {});

    /// Some camera is going to draw.
    bool HasPictures() const;
    /// All enabled cameras, in their order. Returns the textures that got a new picture since the last call, until the next
    /// one.
    std::span<const std::uint32_t> RenderCameras();

    /// Gives back what only compiling shaders needs; the next one takes it again.
    void Settle();

    bool HasHalfFloatTargets() const { return _halfFloatTargets; }
    int MaxSamples() const { return _maxSamples; }

private:
    friend class Camera;
    void NotePicture(std::uint32_t texture);

    std::filesystem::path _folder;
    std::vector<Camera*> _cameras, _rendered;
    std::vector<std::uint32_t> _drawn, _newPictures;
    std::unordered_map<Text, std::weak_ptr<Shader>, TextHash, std::equal_to<>> _shaders;
    bool _halfFloatTargets = false;
    int _maxSamples = 1;
};

}  // namespace Torvane::Platform
