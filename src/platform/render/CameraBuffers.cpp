#include "platform/render/CameraBuffers.h"

#include <GLES3/gl3.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "platform/render/Graphics.h"

namespace Torvane::Platform {

namespace {

constexpr int BloomLevels = 7;

float Linear(float c) { return c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f); }

void TextureDefaults(GLenum filter) {
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, static_cast<GLint>(filter));
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, static_cast<GLint>(filter));
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
}

}  // namespace

Color ToLinear(const Color& color) { return {Linear(color.R), Linear(color.G), Linear(color.B), color.A}; }

Camera::Buffers::Buffers() { glGenBuffers(1, &Instances); }

Camera::Buffers::~Buffers() {
    FreeScene();
    glDeleteBuffers(1, &Instances);
    if (_shadowFramebuffer) glDeleteFramebuffers(1, &_shadowFramebuffer);
    if (ShadowMap) glDeleteTextures(1, &ShadowMap);
    if (_emptyArray) glDeleteVertexArrays(1, &_emptyArray);
}

void Camera::Buffers::UploadMatrices(const std::vector<glm::mat4>& matrices) {
    glBindBuffer(GL_ARRAY_BUFFER, Instances);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(matrices.size() * sizeof(glm::mat4)), matrices.data(), GL_STREAM_DRAW);
}

void Camera::Buffers::BindShadowMap(int texels) {
    if (texels != _shadowTexels) {
        if (ShadowMap) glDeleteTextures(1, &ShadowMap);
        if (!_shadowFramebuffer) glGenFramebuffers(1, &_shadowFramebuffer);
        glGenTextures(1, &ShadowMap);
        glActiveTexture(GL_TEXTURE0);
        glBindTexture(GL_TEXTURE_2D, ShadowMap);
        glTexStorage2D(GL_TEXTURE_2D, 1, GL_DEPTH_COMPONENT24, texels, texels);
        TextureDefaults(GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_COMPARE_FUNC, GL_LEQUAL);
        glBindFramebuffer(GL_FRAMEBUFFER, _shadowFramebuffer);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_TEXTURE_2D, ShadowMap, 0);
        const GLenum none = GL_NONE;
        glDrawBuffers(1, &none);
        glReadBuffer(GL_NONE);
        _shadowTexels = texels;
    }
    glBindFramebuffer(GL_FRAMEBUFFER, _shadowFramebuffer);
    glViewport(0, 0, texels, texels);
}

Camera::Buffers::Level Camera::Buffers::MakeLevel(int width, int height) const {
    Level level{0, 0, std::max(width, 1), std::max(height, 1)};
    glGenTextures(1, &level.Texture);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, level.Texture);
    glTexStorage2D(GL_TEXTURE_2D, 1, HalfFloat ? GL_RGBA16F : GL_RGBA8, level.Width, level.Height);
    TextureDefaults(GL_LINEAR);
    glGenFramebuffers(1, &level.Framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, level.Framebuffer);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, level.Texture, 0);
    return level;
}

void Camera::Buffers::Free(Level& level) {
    if (!level.Texture) return;
    glDeleteFramebuffers(1, &level.Framebuffer);
    glDeleteTextures(1, &level.Texture);
    level = {};
}

void Camera::Buffers::FreeScene() {
    Free(_scene);
    for (Level& level : _bloom) Free(level);
    _bloom.clear();
    if (_drawFramebuffer) glDeleteFramebuffers(1, &_drawFramebuffer);
    if (_colourBuffer) glDeleteRenderbuffers(1, &_colourBuffer);
    if (_depthBuffer) glDeleteRenderbuffers(1, &_depthBuffer);
    _drawFramebuffer = _colourBuffer = _depthBuffer = 0;
}

void Camera::Buffers::BindScene(const RenderTexture& target, bool hdr, const PostEffects& post) {
    const Graphics& graphics = *Graphics::Current();
    const bool halfFloat = hdr && graphics.HasHalfFloatTargets();
    const bool viaTexture = halfFloat || post.SmoothEdges || post.Vignette > 0;
    const int samples = std::min(target.Samples, graphics.MaxSamples());
    if (target.Width != _width || target.Height != _height || samples != _samples || halfFloat != HalfFloat ||
        viaTexture != _viaTexture || !_drawFramebuffer) {
        FreeScene();
        _width = target.Width;
        _height = target.Height;
        _samples = samples;
        HalfFloat = halfFloat;
        _viaTexture = viaTexture;
        if (viaTexture) _scene = MakeLevel(_width, _height);
        glGenFramebuffers(1, &_drawFramebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, _drawFramebuffer);
        if (samples > 1) {
            glGenRenderbuffers(1, &_colourBuffer);
            glBindRenderbuffer(GL_RENDERBUFFER, _colourBuffer);
            glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, halfFloat ? GL_RGBA16F : GL_RGBA8, _width, _height);
            glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, _colourBuffer);
        } else if (viaTexture) {
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, _scene.Texture, 0);
        }
        glGenRenderbuffers(1, &_depthBuffer);
        glBindRenderbuffer(GL_RENDERBUFFER, _depthBuffer);
        if (samples > 1)
            glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_DEPTH_COMPONENT24, _width, _height);
        else
            glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, _width, _height);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, _depthBuffer);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, _drawFramebuffer);
    // Without samples and effects the scene goes straight into the target, which may be a new one of the same size.
    if (_samples <= 1 && !_viaTexture)
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target.Texture(), 0);
    glViewport(0, 0, _width, _height);
}

void Camera::Buffers::Bloom(const PostEffects& post) {
    if (_bloom.empty())
        for (int i = 1; i <= BloomLevels; ++i) _bloom.push_back(MakeLevel(_width >> i, _height >> i));
    _bloomShader->Use(Graphics::Current()->Globals);
    const auto draw = [&](const Level& from, const Level& to, float threshold, float scale) {
        glBindFramebuffer(GL_FRAMEBUFFER, to.Framebuffer);
        glViewport(0, 0, to.Width, to.Height);
        glBindTexture(GL_TEXTURE_2D, from.Texture);
        glUniform4f(_bloomShader->Location("_Step"), 1.0f / static_cast<float>(from.Width),
                    1.0f / static_cast<float>(from.Height), threshold, scale);
        glDrawArrays(GL_TRIANGLES, 0, 3);
    };
    draw(_scene, _bloom[0], post.BloomThreshold, 1);
    for (std::size_t i = 1; i < _bloom.size(); ++i) draw(_bloom[i - 1], _bloom[i], 0, 1);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE);
    for (std::size_t i = _bloom.size() - 1; i > 0; --i) draw(_bloom[i], _bloom[i - 1], 0, post.BloomScatter);
    glDisable(GL_BLEND);
}

void Camera::Buffers::Finish(std::uint32_t targetFramebuffer, const PostEffects& post) {
    const GLenum depth = GL_DEPTH_ATTACHMENT;
    glInvalidateFramebuffer(GL_FRAMEBUFFER, 1, &depth);
    if (_samples > 1) {
        glBindFramebuffer(GL_READ_FRAMEBUFFER, _drawFramebuffer);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, _viaTexture ? _scene.Framebuffer : targetFramebuffer);
        glBlitFramebuffer(0, 0, _width, _height, 0, 0, _width, _height, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    }
    if (!_viaTexture) return;

    Graphics& graphics = *Graphics::Current();
    const FinalStep step{HalfFloat, post.SmoothEdges, post.Vignette > 0};
    if (!_finalShader || step != _finalStep) {
        _finalStep = step;
        _finalShader = graphics.LoadShader("final", std::string(step.Linear ? "LINEAR " : "") + (step.Edges ? "EDGES " : "") +
                                                        (step.Vignette ? "VIGNETTE" : ""));
        _bloomShader = graphics.LoadShader("bloom");
        if (!_emptyArray) glGenVertexArrays(1, &_emptyArray);
    }
    if (!_finalShader || !_bloomShader) return;
    glBindVertexArray(_emptyArray);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glDisable(GL_BLEND);
    glDisable(GL_POLYGON_OFFSET_FILL);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glActiveTexture(GL_TEXTURE0);
    const bool bloom = post.Bloom && HalfFloat;
    if (bloom) Bloom(post);

    _finalShader->Use(graphics.Globals);
    glBindFramebuffer(GL_FRAMEBUFFER, targetFramebuffer);
    glViewport(0, 0, _width, _height);
    const auto bind = [&](const char* sampler, std::uint32_t texture) {
        glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(std::max(_finalShader->TextureUnit(sampler), 0)));
        glBindTexture(GL_TEXTURE_2D, texture);
    };
    bind("_Bloom", bloom ? _bloom[0].Texture : _scene.Texture);
    bind("_Scene", _scene.Texture);
    const glm::vec3 tint = post.BloomTint * (bloom ? post.BloomIntensity : 0.0f);
    glUniform4f(_finalShader->Location("_BloomColour"), tint.x, tint.y, tint.z, post.Vignette);
    glDrawArrays(GL_TRIANGLES, 0, 3);
}

}  // namespace Torvane::Platform
