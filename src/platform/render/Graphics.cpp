#include "platform/render/Graphics.h"

#include <GLES3/gl3.h>

#include <algorithm>
#include <cstring>
#include <exception>
#include <utility>

#include "platform/render/Camera.h"
#include "platform/system/Log.h"

namespace Torvane::Platform {

namespace {
Graphics* current = nullptr;
}

Graphics::Graphics(std::filesystem::path shaderFolder) : _folder(std::move(shaderFolder)) {
    current = this;
    GLint extensions = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &extensions);
    for (GLint i = 0; i < extensions; ++i) {
        const auto* name = reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, static_cast<GLuint>(i)));
        if (name && (std::strstr(name, "color_buffer_half_float") || std::strstr(name, "color_buffer_float")))
            _halfFloatTargets = true;
    }
    glGetIntegerv(GL_MAX_SAMPLES, &_maxSamples);
}

Graphics::~Graphics() { current = nullptr; }

Graphics* Graphics::Current() { return current; }

std::shared_ptr<Shader> Graphics::LoadShader(std::string_view name, std::string_view definitions) {
    const Text key = std::string(name) + ' ' + std::string(definitions);
    if (const auto known = _shaders.find(key); known != _shaders.end())
        if (auto shader = known->second.lock()) return shader;
    std::shared_ptr<Shader> shader;
    try {
        shader = Shader::Load(_folder, name, definitions);
    } catch (const std::exception& fault) {
        Log::Error(fault.what());
    }
    _shaders[key] = shader;
    return shader;
}

void Graphics::Settle() { glReleaseShaderCompiler(); }

bool Graphics::HasPictures() const {
    return std::ranges::any_of(_cameras, [](const Camera* camera) { return camera->Enabled && camera->Target; });
}

std::span<const std::uint32_t> Graphics::RenderCameras() {
    // A handler may add or remove cameras.
    _rendered = _cameras;
    for (Camera* camera : _rendered)
        if (std::find(_cameras.begin(), _cameras.end(), camera) != _cameras.end() && camera->Enabled && camera->Target)
            camera->Render();
    _newPictures.clear();
    std::swap(_newPictures, _drawn);
    return _newPictures;
}

void Graphics::NotePicture(std::uint32_t texture) {
    if (std::ranges::find(_drawn, texture) == _drawn.end()) _drawn.push_back(texture);
}

}  // namespace Torvane::Platform
