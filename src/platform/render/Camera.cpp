#include "platform/render/Camera.h"

#include <GLES3/gl3.h>

#include <algorithm>
#include <cmath>
#include <glm/ext/matrix_clip_space.hpp>
#include <glm/geometric.hpp>
#include <glm/matrix.hpp>
#include <utility>

#include "platform/render/CameraBuffers.h"
#include "platform/render/Graphics.h"

namespace Torvane::Platform {

namespace {

glm::mat4 ViewMatrix(const glm::vec3& eye, const glm::vec3& forward, const glm::vec3& up) {
    const glm::vec3 f = glm::normalize(forward);
    const glm::vec3 r = glm::normalize(glm::cross(up, f));
    const glm::vec3 u = glm::cross(f, r);
    return {{r.x, u.x, -f.x, 0},
            {r.y, u.y, -f.y, 0},
            {r.z, u.z, -f.z, 0},
            {-glm::dot(r, eye), -glm::dot(u, eye), glm::dot(f, eye), 1}};
}

void Apply(const RenderPass& pass, bool encoded = false) {
    if (pass.Cull == Cull::None) {
        glDisable(GL_CULL_FACE);
    } else {
        glEnable(GL_CULL_FACE);
        glCullFace(pass.Cull == Cull::Back ? GL_BACK : GL_FRONT);
    }
    glDepthFunc(pass.DepthTest ? GL_LEQUAL : GL_ALWAYS);
    glDepthMask(pass.DepthWrite);
    if (pass.OffsetFactor != 0) {
        glEnable(GL_POLYGON_OFFSET_FILL);
        glPolygonOffset(pass.OffsetFactor, 0);
    } else {
        glDisable(GL_POLYGON_OFFSET_FILL);
    }
    const bool colours = pass.Blend != Blend::Keep;
    glColorMask(colours, colours, colours, pass.Blend == Blend::None);
    if (pass.Blend == Blend::Alpha || pass.Blend == Blend::Add) {
        glEnable(GL_BLEND);
        // Light that falls on what is bright already adds little to its encoded value.
        const GLenum add = encoded ? GL_ONE_MINUS_DST_COLOR : GL_ONE;
        glBlendFunc(pass.Blend == Blend::Alpha ? GL_SRC_ALPHA : add,
                    pass.Blend == Blend::Alpha ? GL_ONE_MINUS_SRC_ALPHA : GL_ONE);
    } else {
        glDisable(GL_BLEND);
    }
}

}  // namespace

Camera::Camera(Text name, int order) : Name(std::move(name)), Order(order), _buffers(std::make_unique<Buffers>()) {
    auto& cameras = Graphics::Current()->_cameras;
    cameras.insert(std::upper_bound(cameras.begin(), cameras.end(), this,
                                    [](const Camera* a, const Camera* b) { return a->Order < b->Order; }),
                   this);
}

Camera::~Camera() {
    if (Graphics* graphics = Graphics::Current()) std::erase(graphics->_cameras, this);
}

glm::mat4 Camera::View() const { return ViewMatrix(Position, Forward, Up); }

glm::mat4 Camera::Projection() const {
    const float aspect = Target ? static_cast<float>(Target->Width) / static_cast<float>(Target->Height) : 1;
    return glm::perspectiveRH_NO(glm::radians(FieldOfView), aspect, Near, Far);
}

void Camera::Submit(Mesh& mesh, const Material& material, std::span<const glm::mat4> matrices, const Options& options) {
    if (matrices.empty() || mesh.IndexCount(options.Part) == 0) return;
    const auto first = static_cast<std::uint32_t>(_matrices.size());
    _matrices.insert(_matrices.end(), matrices.begin(), matrices.end());
    _submissions.push_back({&mesh, &material, first, static_cast<std::uint32_t>(matrices.size()), options,
                            static_cast<std::uint32_t>(_submissions.size())});
}

bool Camera::IsVisible(const Submission& submission, const glm::mat4& viewProjection) const {
    if (submission.Count != 1) return true;
    const glm::mat4 all = viewProjection * _matrices[submission.FirstMatrix];
    const Bounds& bounds = submission.What->Bounds;
    // Outside when all corners lie beyond the same side of the view.
    int beyond[5] = {};
    for (int corner = 0; corner < 8; ++corner) {
        const glm::vec3 side(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
        const glm::vec4 p = all * glm::vec4(bounds.Center + bounds.Extents * side, 1);
        beyond[0] += p.x < -p.w;
        beyond[1] += p.x > p.w;
        beyond[2] += p.y < -p.w;
        beyond[3] += p.y > p.w;
        beyond[4] += p.z < -p.w;
    }
    return std::none_of(std::begin(beyond), std::end(beyond), [](int corners) { return corners == 8; });
}

void Camera::Draw(const Submission& submission, Shader& shader, const RenderPass& pass, const glm::mat4& viewProjection) {
    shader.Use(Graphics::Current()->Globals);
    glUniformMatrix4fv(shader.Location("_ViewProjection"), 1, GL_FALSE, &viewProjection[0].x);
    glUniform4f(shader.Location("_Eye"), Position.x, Position.y, Position.z, 1);
    glUniform4f(shader.Location("_EncodeOutput"), _buffers->HalfFloat ? 0.0f : 1.0f, 0, 0, 0);
    if (const int unit = shader.TextureUnit("_ShadowMap"); unit >= 0) {
        glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
        glBindTexture(GL_TEXTURE_2D, _buffers->ShadowMap);
        glUniformMatrix4fv(shader.Location("_ShadowMatrix"), 1, GL_FALSE, &_shadowMatrix[0].x);
        glUniform4f(shader.Location("_ShadowOn"), Shadows.On ? 1.0f : 0.0f, 1.0f / static_cast<float>(Shadows.Texels),
                    Shadows.HalfWidth, 0);
    }
    for (const Material::Value& value : submission.Look->Values) glUniform4fv(shader.Location(value.Name), 1, &value.Number.x);
    if (submission.How.Arrays)
        for (const DrawArrays::Array& array : submission.How.Arrays->Arrays)
            glUniform4fv(shader.Location(array.Name), static_cast<GLsizei>(array.Values.size()), &array.Values[0].x);

    Apply(pass, !_buffers->HalfFloat);
    submission.What->Bind();
    glBindBuffer(GL_ARRAY_BUFFER, _buffers->Instances);
    for (std::uint32_t column = 0; column < 4; ++column) {
        const GLuint slot = static_cast<GLuint>(VertexSlot::InstanceMatrix) + column;
        const std::uintptr_t offset = submission.FirstMatrix * sizeof(glm::mat4) + column * sizeof(glm::vec4);
        glEnableVertexAttribArray(slot);
        glVertexAttribPointer(slot, 4, GL_FLOAT, GL_FALSE, sizeof(glm::mat4), reinterpret_cast<const void*>(offset));
        glVertexAttribDivisor(slot, 1);
    }
    submission.What->Draw(static_cast<int>(submission.Count), submission.How.Part);
    ++_counts.DrawCalls;
    _counts.Triangles += static_cast<int>(submission.What->IndexCount(submission.How.Part) / 3 * submission.Count);
    if (std::exchange(_lastShader, &shader) != &shader) ++_counts.ShaderChanges;
}

void Camera::DrawShadows() {
    const glm::vec3 direction = glm::normalize(Shadows.Direction);
    const float reach = Shadows.HalfWidth * 2;
    const glm::vec3 up = std::fabs(direction.y) > 0.95f ? glm::vec3(0, 0, 1) : glm::vec3(0, 1, 0);
    const glm::mat4 view = ViewMatrix(Shadows.Center - direction * reach, direction, up);
    const glm::mat4 projection =
        glm::orthoRH_NO(-Shadows.HalfWidth, Shadows.HalfWidth, -Shadows.HalfWidth, Shadows.HalfWidth, 0.0f, 2 * reach);
    const glm::mat4 toMap({0.5f, 0, 0, 0}, {0, 0.5f, 0, 0}, {0, 0, 0.5f, 0}, {0.5f, 0.5f, 0.5f, 1});
    const glm::mat4 lightView = projection * view;
    _shadowMatrix = toMap * lightView;

    _buffers->BindShadowMap(Shadows.Texels);
    const RenderPass pass{.Cull = Cull::None, .Blend = Blend::Keep};
    Apply(pass);
    glClear(GL_DEPTH_BUFFER_BIT);
    for (const Submission& submission : _submissions) {
        if (!submission.How.CastsShadows || !submission.Look->ShadowShader) continue;
        Draw(submission, *submission.Look->ShadowShader, pass, lightView);
        ++_counts.ShadowCasters;
    }
}

void Camera::DrawQueues(const glm::mat4& viewProjection) {
    bool skyDone = false;
    for (const Submission& submission : _submissions) {
        if (!submission.Look->Shader || !IsVisible(submission, viewProjection)) continue;
        if (!skyDone && submission.Look->Queue >= RenderQueue::World) {
            skyDone = true;
            glDepthMask(GL_TRUE);
            glClear(GL_DEPTH_BUFFER_BIT);
        }
        ++_counts.Batches;
        for (const RenderPass& pass : submission.Look->Passes) Draw(submission, *submission.Look->Shader, pass, viewProjection);
    }
}

void Camera::Render() {
    BeginRendering(*this);
    _counts = {};
    _lastShader = nullptr;
    if (Target) {
        Graphics::Current()->NotePicture(Target->Texture());
        GLint before = 0, viewport[4];
        glGetIntegerv(GL_FRAMEBUFFER_BINDING, &before);
        glGetIntegerv(GL_VIEWPORT, viewport);
        glDisable(GL_SCISSOR_TEST);
        glEnable(GL_DEPTH_TEST);
        // The view mirrors a left-handed world, so that its front faces run clockwise.
        glFrontFace(GL_CW);

        _buffers->UploadMatrices(_matrices);
        std::sort(_submissions.begin(), _submissions.end(), [](const Submission& a, const Submission& b) {
            return a.Look->Queue != b.Look->Queue ? a.Look->Queue < b.Look->Queue : a.Order < b.Order;
        });
        if (Shadows.On) DrawShadows();
        _buffers->BindScene(*Target, Hdr, Post);
        glDepthMask(GL_TRUE);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        const Color clear = _buffers->HalfFloat ? ToLinear(Background) : Background;
        glClearColor(clear.R, clear.G, clear.B, 1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        DrawQueues(Projection() * View());
        _buffers->Finish(Target->_framebuffer, Post);

        glBindVertexArray(0);
        glDisable(GL_CULL_FACE);
        glDisable(GL_DEPTH_TEST);
        glDisable(GL_POLYGON_OFFSET_FILL);
        glDisable(GL_BLEND);
        glDepthMask(GL_TRUE);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glFrontFace(GL_CCW);
        glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(before));
        glViewport(viewport[0], viewport[1], viewport[2], viewport[3]);
    }
    _submissions.clear();
    _matrices.clear();
}

}  // namespace Torvane::Platform
