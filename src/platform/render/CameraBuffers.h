#pragma once

#include <glm/mat4x4.hpp>
#include <memory>
#include <vector>

#include "platform/render/Camera.h"

namespace Torvane::Platform {

/// A colour in linear light, from its sRGB values.
Color ToLinear(const Color& color);

/// The device's buffers behind a camera: instance matrices, shadow map, the scene before its effects.
struct Camera::Buffers {
    Buffers();
    ~Buffers();

    void UploadMatrices(const std::vector<glm::mat4>& matrices);
    void BindShadowMap(int texels);
    /// Makes the buffer current that the scene is drawn into, fitting target and settings.
    void BindScene(const RenderTexture& target, bool hdr, const PostEffects& post);
    /// Resolves samples, applies the effects and leaves the picture in the target.
    void Finish(std::uint32_t targetFramebuffer, const PostEffects& post);

    std::uint32_t Instances = 0;
    std::uint32_t ShadowMap = 0;
    /// The scene holds linear light in half floats, and the last step encodes it. Else shaders write what is shown.
    bool HalfFloat = false;

private:
    struct Level {
        std::uint32_t Texture, Framebuffer;
        int Width, Height;
    };
    Level MakeLevel(int width, int height) const;
    static void Free(Level& level);
    void FreeScene();
    void Bloom(const PostEffects& post);

    int _shadowTexels = 0;
    std::uint32_t _shadowFramebuffer = 0;

    int _width = 0, _height = 0, _samples = 0;
    bool _viaTexture = false;
    std::uint32_t _drawFramebuffer = 0, _colourBuffer = 0, _depthBuffer = 0;
    Level _scene{};
    std::vector<Level> _bloom;
    std::shared_ptr<Shader> _bloomShader, _finalShader;
    /// What the last step was made for.
    struct FinalStep {
        bool Linear = false, Edges = false, Vignette = false;
        friend bool operator==(const FinalStep&, const FinalStep&) = default;
    } _finalStep;
    std::uint32_t _emptyArray = 0;
};

}  // namespace Torvane::Platform
