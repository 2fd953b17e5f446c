#include "platform/render/Shader.h"

#include <GLES3/gl3.h>

#include <algorithm>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace Torvane::Platform {

ShaderGlobals::Id ShaderGlobals::Find(std::string_view name) {
    if (const auto found = _ids.find(name); found != _ids.end()) return found->second;
    const auto id = static_cast<Id>(_entries.size());
    _entries.emplace_back().Name = Text(name);
    _ids.emplace(Text(name), id);
    return id;
}

void ShaderGlobals::SetArray(Id id, std::span<const glm::vec4> values) {
    Entry& entry = _entries[id];
    if (std::equal(values.begin(), values.end(), entry.Values.begin(), entry.Values.end())) return;
    entry.Values.assign(values.begin(), values.end());
    entry.Version = ++_version;
}

void ShaderGlobals::SetTexture(Id id, std::uint32_t texture, bool cube) {
    _entries[id].Texture = texture;
    _entries[id].Cube = cube;
}

namespace {

std::string ReadSource(const std::filesystem::path& folder, std::string_view name, int depth) {
    std::ifstream file(folder / (std::string(name) + ".glsl"));
    if (!file) throw std::runtime_error("Shader file " + std::string(name) + ".glsl is missing");
    std::string line, source;
    while (std::getline(file, line)) {
        if (!line.starts_with("#include \"")) {
            source += line + '\n';
            continue;
        }
        if (depth > 4) throw std::runtime_error("Shader " + std::string(name) + " includes itself");
        const std::size_t end = line.find('"', 10);
        source += ReadSource(folder, std::string_view(line).substr(10, end - 10), depth + 1);
    }
    return source;
}

GLuint Compile(GLenum type, const std::string& source, std::string_view name) {
    const GLuint shader = glCreateShader(type);
    const char* text = source.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) return shader;
    char report[2048] = "";
    glGetShaderInfoLog(shader, sizeof report, nullptr, report);
    glDeleteShader(shader);
    throw std::runtime_error("Shader " + std::string(name) + ": " + report);
}

}  // namespace

std::shared_ptr<Shader> Shader::Load(const std::filesystem::path& folder, std::string_view name, std::string_view definitions) {
    if (!std::filesystem::exists(folder / (std::string(name) + ".glsl"))) return nullptr;
    std::string head = "#version 300 es\nprecision highp float;\nprecision highp int;\nprecision highp sampler2DShadow;\n";
    std::istringstream names{std::string(definitions)};
    for (std::string definition; names >> definition;) head += "#define " + definition + " 1\n";
    const std::string source = ReadSource(folder, name, 0);

    auto shader = std::shared_ptr<Shader>(new Shader);
    shader->_name = Text(name);
    const GLuint vertex = Compile(GL_VERTEX_SHADER, head + "#define VERTEX 1\n#line 1\n" + source, name);
    GLuint fragment = 0;
    try {
        fragment = Compile(GL_FRAGMENT_SHADER, head + "#define FRAGMENT 1\n#line 1\n" + source, name);
    } catch (...) {
        glDeleteShader(vertex);
        throw;
    }
    const GLuint program = shader->_program = glCreateProgram();
    glAttachShader(program, vertex);
    glAttachShader(program, fragment);
    glLinkProgram(program);
    glDeleteShader(vertex);
    glDeleteShader(fragment);
    GLint linked = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    if (!linked) {
        char report[2048] = "";
        glGetProgramInfoLog(program, sizeof report, nullptr, report);
        throw std::runtime_error("Shader " + std::string(name) + ": " + report);
    }

    GLint count = 0;
    glGetProgramiv(program, GL_ACTIVE_UNIFORMS, &count);
    glUseProgram(program);
    int unit = 0;
    for (GLint i = 0; i < count; ++i) {
        char text[128];
        GLint size = 0;
        GLenum type = 0;
        glGetActiveUniform(program, static_cast<GLuint>(i), sizeof text, nullptr, &size, &type, text);
        std::string uniform = text;
        if (uniform.ends_with("[0]")) uniform.resize(uniform.size() - 3);
        const GLint location = glGetUniformLocation(program, text);
        const bool texture = type == GL_SAMPLER_2D || type == GL_SAMPLER_CUBE || type == GL_SAMPLER_2D_SHADOW;
        if (texture) glUniform1i(location, unit);
        shader->_uniforms.emplace(Text(uniform), Uniform{location, size, texture ? unit++ : -1});
    }
    return shader;
}

Shader::~Shader() {
    if (_program) glDeleteProgram(_program);
}

void Shader::Use(const ShaderGlobals& globals) {
    glUseProgram(_program);
    for (; _knownGlobals < globals._entries.size(); ++_knownGlobals) {
        const auto uniform = _uniforms.find(globals._entries[_knownGlobals].Name);
        if (uniform != _uniforms.end()) _globals.push_back({static_cast<ShaderGlobals::Id>(_knownGlobals), &uniform->second});
    }
    for (const GlobalUniform& global : _globals) {
        const ShaderGlobals::Entry& entry = globals._entries[global.Id];
        if (global.Into->Unit >= 0) {
            glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(global.Into->Unit));
            glBindTexture(entry.Cube ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D, entry.Texture);
        } else if (global.Into->Seen != entry.Version) {
            glUniform4fv(global.Into->Location, std::min(global.Into->Size, static_cast<int>(entry.Values.size())),
                         &entry.Values[0].x);
            global.Into->Seen = entry.Version;
        }
    }
}

int Shader::Location(std::string_view uniform) const {
    const auto found = _uniforms.find(uniform);
    return found == _uniforms.end() ? -1 : found->second.Location;
}

int Shader::TextureUnit(std::string_view sampler) const {
    const auto found = _uniforms.find(sampler);
    return found == _uniforms.end() ? -1 : found->second.Unit;
}

}  // namespace Torvane::Platform
