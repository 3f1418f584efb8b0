// A thousand lit, textured cubes in ten colours: through the engine, and as direct OpenGL calls.

#include <epoxy/gl.h>

#include <cstddef>

#include "bench/engine/rnd/RenderRig.h"
#include "bench/support/AllocationCounter.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "platform/window/Window.h"

namespace {

constexpr int kColumns = 40;
constexpr int kRows = 25;
constexpr int kMeshes = kColumns * kRows;
constexpr int kMeshesPerColor = 100;
constexpr int kTextureSide = 64;
constexpr float kYFov = 0.6f;
constexpr float kNear = 1;
constexpr float kFar = 1000;

struct Cube {
  std::vector<MeshVert> verts;
  std::vector<MeshFace> faces;
};

Cube MakeCube() {
  constexpr float kHalfSide = 0.3f;
  Cube cube;
  for (const Vector3& normal : {kAxisX, -kAxisX, kAxisY, -kAxisY, kAxisZ, -kAxisZ}) {
    const Vector3 across{normal.y, normal.z, normal.x};
    const Vector3 up = Cross(normal, across);
    const auto first = static_cast<uint16_t>(cube.verts.size());
    for (const Vector2 uv : {Vector2{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
      const Vector3 corner = normal + across * (2 * uv.x - 1) + up * (2 * uv.y - 1);
      cube.verts.push_back({.pos = corner * kHalfSide, .norm = normal, .tex = uv});
    }
    cube.faces.push_back({first, uint16_t(first + 1), uint16_t(first + 2)});
    cube.faces.push_back({first, uint16_t(first + 2), uint16_t(first + 3)});
  }
  return cube;
}

Vector3 PlaceOf(int mesh) {
  return {static_cast<float>(mesh % kColumns - kColumns / 2), 45,
          static_cast<float>(mesh / kColumns - kRows / 2)};
}

Vtn::Color ColorOf(int mesh) { return {static_cast<float>(mesh) / kMeshes, 0.5f, 1}; }

std::unique_ptr<RndDir> MakeScene() {
  auto scene = Vtn::Object::New<RndDir>();
  scene->SetName("scene", scene.get());
  auto* tex = scene->New<RndTex>("cube.tex");
  tex->SetBitmap(kTextureSide, kTextureSide, 32, RndTex::kRegular, false);

  const Cube cube = MakeCube();
  RndMat* mat = nullptr;
  for (int i = 0; i < kMeshes; ++i) {
    if (i % kMeshesPerColor == 0) {
      mat = scene->New<RndMat>(MakeString("%04d.mat", i));
      mat->SetColor(ColorOf(i));
      mat->SetDiffuseTex(tex);
    }
    auto* mesh = scene->New<RndMesh>(MakeString("%04d.mesh", i));
    mesh->Verts() = cube.verts;
    mesh->Faces() = cube.faces;
    mesh->SetMat(mat);
    mesh->SetLocalPos(PlaceOf(i));
    mesh->UpdateSphere();
    mesh->Sync(RndMesh::kSyncAll);
  }
  scene->SyncObjects();
  return scene;
}

void Frame1000Meshes(benchmark::State& state) {
  const RenderRig rig;
  const std::unique_ptr<RndDir> scene = MakeScene();
  TheRnd->DefaultCam()->SetFrustum(kNear, kFar, kYFov);
  const auto drawFrame = [&scene] {
    TheRnd->BeginDrawing();
    TheRnd->EndWorld();
    scene->DrawShowing();
    TheRnd->EndDrawing();
    RenderRig::Finish();
  };
  drawFrame();

  const gpu::Device::Totals before = TheWiiRnd->Device().GetTotals();
  {
    const AllocationCounter allocations(state);
    for (auto _ : state) drawFrame();
  }
  const gpu::Device::Totals& after = TheWiiRnd->Device().GetTotals();
  state.counters["compiles"] =
      static_cast<double>(after.programsCompiled - before.programsCompiled);
  state.counters["draws"] = {static_cast<double>(after.draws - before.draws),
                             benchmark::Counter::kAvgIterations};
}
BENCHMARK(Frame1000Meshes)
    ->Name("Render/Frame1000Meshes")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

constexpr const char* kBareVertexShader = R"(#version 330 core
  layout(location = 0) in vec3 position;
  layout(location = 1) in vec3 normal;
  layout(location = 2) in vec2 uv;
  uniform mat4 projection;
  uniform mat4 modelView;
  uniform vec4 material;
  out vec4 color;
  out vec2 texCoord;
  void main() {
    gl_Position = projection * (modelView * vec4(position, 1.0));
    color = vec4(material.rgb * max(normalize(mat3(modelView) * normal).z, 0.0), material.a);
    texCoord = uv;
  })";

constexpr const char* kBareFragmentShader = R"(#version 330 core
  uniform sampler2D diffuse;
  in vec4 color;
  in vec2 texCoord;
  out vec4 pixel;
  void main() { pixel = texture(diffuse, texCoord) * color; })";

GLuint UseBareProgram() {
  const GLuint program = glCreateProgram();
  for (const auto& [type, source] : {std::pair{GL_VERTEX_SHADER, kBareVertexShader},
                                     std::pair{GL_FRAGMENT_SHADER, kBareFragmentShader}}) {
    const GLuint shader = glCreateShader(type);
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    glAttachShader(program, shader);
  }
  glLinkProgram(program);
  glUseProgram(program);

  const float scale = 1 / std::tan(kYFov / 2);
  const float projection[4][4] = {{scale * RenderRig::kHeight / RenderRig::kWidth, 0, 0, 0},
                                  {0, scale, 0, 0},
                                  {0, 0, (kFar + kNear) / (kNear - kFar), -1},
                                  {0, 0, 2 * kFar * kNear / (kNear - kFar), 0}};
  glUniformMatrix4fv(glGetUniformLocation(program, "projection"), 1, GL_FALSE, projection[0]);
  return program;
}

void BindBareTexture() {
  GLuint texture = 0;
  glGenTextures(1, &texture);
  glBindTexture(GL_TEXTURE_2D, texture);
  const std::vector<uint32_t> pixels(kTextureSide * kTextureSide);
  glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, kTextureSide, kTextureSide, 0, GL_RGBA, GL_UNSIGNED_BYTE,
               pixels.data());
  glGenerateMipmap(GL_TEXTURE_2D);
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_LINEAR);
}

template <class T>
void BindBareBuffer(GLenum target, const std::vector<T>& data) {
  GLuint buffer = 0;
  glGenBuffers(1, &buffer);
  glBindBuffer(target, buffer);
  glBufferData(target, static_cast<GLsizeiptr>(data.size() * sizeof(T)), data.data(),
               GL_STATIC_DRAW);
}

GLuint MakeBareMesh(const Cube& cube) {
  GLuint array = 0;
  glGenVertexArrays(1, &array);
  glBindVertexArray(array);
  BindBareBuffer(GL_ARRAY_BUFFER, cube.verts);
  BindBareBuffer(GL_ELEMENT_ARRAY_BUFFER, cube.faces);
  const auto attribute = [](GLuint location, GLint size, size_t offset) {
    glEnableVertexAttribArray(location);
    glVertexAttribPointer(location, size, GL_FLOAT, GL_FALSE, sizeof(MeshVert),
                          reinterpret_cast<const void*>(offset));
  };
  attribute(0, 3, offsetof(MeshVert, pos));
  attribute(1, 3, offsetof(MeshVert, norm));
  attribute(2, 2, offsetof(MeshVert, tex));
  return array;
}

/// The window has no depth buffer, so here too the frame is drawn elsewhere and copied to it.
GLuint MakeBareFramebuffer() {
  GLuint framebuffer = 0;
  glGenFramebuffers(1, &framebuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
  for (const auto& [attachment, format] : {std::pair{GL_COLOR_ATTACHMENT0, GL_RGBA8},
                                           std::pair{GL_DEPTH_ATTACHMENT, GL_DEPTH_COMPONENT24}}) {
    GLuint buffer = 0;
    glGenRenderbuffers(1, &buffer);
    glBindRenderbuffer(GL_RENDERBUFFER, buffer);
    glRenderbufferStorage(GL_RENDERBUFFER, format, RenderRig::kWidth, RenderRig::kHeight);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, buffer);
  }
  return framebuffer;
}

void BareGl1000Meshes(benchmark::State& state) {
  const auto window = RenderRig::OpenWindow();
  const GLuint program = UseBareProgram();
  const GLint modelViewLocation = glGetUniformLocation(program, "modelView");
  const GLint materialLocation = glGetUniformLocation(program, "material");
  const GLuint framebuffer = MakeBareFramebuffer();
  BindBareTexture();
  const Cube cube = MakeCube();
  std::vector<GLuint> meshes(kMeshes);
  for (GLuint& mesh : meshes) mesh = MakeBareMesh(cube);
  glEnable(GL_DEPTH_TEST);
  glEnable(GL_CULL_FACE);

  const auto drawFrame = [&] {
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
    for (int i = 0; i < kMeshes; ++i) {
      if (i % kMeshesPerColor == 0) {
        const Vtn::Color color = ColorOf(i);
        glUniform4f(materialLocation, color.r, color.g, color.b, color.a);
      }
      const Vector3 at = PlaceOf(i);
      const float modelView[4][4] = {
          {1, 0, 0, 0}, {0, 0, -1, 0}, {0, 1, 0, 0}, {at.x, at.z, -at.y, 1}};
      glUniformMatrix4fv(modelViewLocation, 1, GL_FALSE, modelView[0]);
      glBindVertexArray(meshes[i]);
      glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(3 * cube.faces.size()), GL_UNSIGNED_SHORT,
                     nullptr);
    }
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glBlitFramebuffer(0, 0, RenderRig::kWidth, RenderRig::kHeight, 0, 0, RenderRig::kWidth,
                      RenderRig::kHeight, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    window->Present();
    RenderRig::Finish();
  };
  drawFrame();
  for (auto _ : state) drawFrame();
}
BENCHMARK(BareGl1000Meshes)
    ->Name("Render/BareGl1000Meshes")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
