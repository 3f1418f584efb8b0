#include "platform/gpu/Program.h"

#include <epoxy/gl.h>

#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <type_traits>

namespace platform::gpu {
namespace {

struct UniformArray {
  const char* name;
  GLsizei length;
};

constexpr std::array<UniformArray, Uniforms::kNumGroups> kUniformArrays{{
    {"uProjection", 4},
    {"uModelView", 3},
    {"uTexMatrices", 2 * kMaxTexCoords},
    {"uLights", 2 * kMaxLights},
    {"uColors", 2},
    {"uConstants", kMaxStages},
    {"uPixelTests", 2},
}};

std::string Preamble() {
  std::string text = "#version 330 core\n";
  for (const auto& [name, length] : kUniformArrays) {
    text += std::string("uniform vec4 ") + name + "[" + std::to_string(length) + "];\n";
  }
  return text;
}

/// The sources are generated, so a refusal is a fault of ours or of the driver: nothing can be
/// drawn.
void RequireSuccess(GLuint object, GLenum status, PFNGLGETSHADERIVPROC getStatus,
                    PFNGLGETSHADERINFOLOGPROC getLog) {
  GLint succeeded = GL_FALSE;
  getStatus(object, status, &succeeded);
  if (succeeded) return;
  std::array<char, 4096> log{};
  getLog(object, log.size(), nullptr, log.data());
  std::fprintf(stderr, "The graphics driver refused a shader:\n%s\n", log.data());
  std::abort();
}

void AttachShader(GLuint program, GLenum type, const std::string& body) {
  const std::string source = Preamble() + body;
  const char* text = source.c_str();
  const GLuint shader = glCreateShader(type);
  glShaderSource(shader, 1, &text, nullptr);
  glCompileShader(shader);
  RequireSuccess(shader, GL_COMPILE_STATUS, glGetShaderiv, glGetShaderInfoLog);
  glAttachShader(program, shader);
  glDeleteShader(shader);
}

}  // namespace

size_t ProgramKey::Hash::operator()(const ProgramKey& key) const {
  static_assert(std::has_unique_object_representations_v<ProgramKey>);
  return std::hash<std::string_view>{}({reinterpret_cast<const char*>(&key), sizeof key});
}

Program::Program(const ProgramKey& key) {
  const GLuint program = mName.Get();
  AttachShader(program, GL_VERTEX_SHADER, VertexShaderSource(key));
  AttachShader(program, GL_FRAGMENT_SHADER, FragmentShaderSource(key));
  glLinkProgram(program);
  RequireSuccess(program, GL_LINK_STATUS, glGetProgramiv, glGetProgramInfoLog);

  Use();
  for (size_t group = 0; group < mLocations.size(); ++group) {
    mLocations[group] = glGetUniformLocation(program, kUniformArrays[group].name);
  }
  for (int map = 0; map < kMaxMaps; ++map) {
    glUniform1i(glGetUniformLocation(program, ("uMap" + std::to_string(map)).c_str()), map);
  }
}

void Program::Use() const { glUseProgram(mName.Get()); }

void Program::Update(const Uniforms& uniforms) {
  for (size_t group = 0; group < mLocations.size(); ++group) {
    if (mVersions[group] == uniforms.mVersions[group] || mLocations[group] < 0) continue;
    mVersions[group] = uniforms.mVersions[group];
    glUniform4fv(mLocations[group], kUniformArrays[group].length,
                 uniforms.mValues[group][0].data());
  }
}

}  // namespace platform::gpu
