#include "platform/gpu/Device.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <string_view>

#include "platform/gpu/SoftwareRenderer.h"

namespace platform::gpu {
namespace {

constexpr GLint kWantedSamples = 4;
constexpr float kAnisotropy = 16;
/// Leans towards the larger mipmap level, which keeps slightly reduced text crisp.
constexpr float kSharpnessBias = -0.5f;
/// A software renderer paints one batch while it is given the next, but each costs it some time.
constexpr int kDrawsPerBatch = 80;

Uniforms::Vec4 ToVec4(Color color, float scale = 1) {
  const auto unit = [scale](uint8_t component) { return component / 255.0f * scale; };
  return {unit(color.red), unit(color.green), unit(color.blue), unit(color.alpha)};
}

void Enable(GLenum capability, bool on) { on ? glEnable(capability) : glDisable(capability); }

struct BlendFunction {
  GLenum source;
  GLenum destination;
  GLenum equation = GL_FUNC_ADD;
};

BlendFunction ToFunction(Blend blend) {
  switch (blend) {
    case Blend::kKeep:
      return {GL_ZERO, GL_ONE};
    case Blend::kAdd:
      return {GL_ONE, GL_ONE};
    case Blend::kAlpha:
      return {GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA};
    case Blend::kAlphaAdd:
      return {GL_SRC_ALPHA, GL_ONE};
    case Blend::kSubtract:
      return {GL_ONE, GL_ONE, GL_FUNC_REVERSE_SUBTRACT};
    case Blend::kMultiply:
      return {GL_DST_COLOR, GL_ZERO};
    case Blend::kPremultiplied:
      return {GL_ONE, GL_ONE_MINUS_SRC_ALPHA};
    case Blend::kReplace:
      break;
  }
  return {GL_ONE, GL_ZERO};
}

}  // namespace

bool IsSoftwareRenderer() {
  const std::string_view renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  constexpr std::array kSoftwareNames = {"llvmpipe", "softpipe", "swrast", "Software"};
  return std::ranges::any_of(kSoftwareNames, [renderer](const char* name) {
    return renderer.find(name) != std::string_view::npos;
  });
}

Device::Device(Window& window, Quality quality)
    : mWindow(window), mIsSoftware(IsSoftwareRenderer()) {
  mFullQuality = quality == Quality::kFull || !mIsSoftware;
  SmoothEdges(mFullQuality);
  CreateSamplers(mFullQuality && epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic"));
  mBlankTexture.SetPixels({1, 1}, {Color{}}, Texture::Mipmaps::kNone);
  FitToWindow();

  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glDisable(GL_DITHER);
  // Rows are stored from the top, so what runs clockwise on the screen is OpenGL's front.
  glCullFace(GL_FRONT);
  ApplyWriteMasks();
  SetModelView(kIdentity);
}

Device::~Device() { GlName::ForgetContext(); }

void Device::SmoothEdges(bool smooth) {
  mSamples = 0;
  if (!smooth && !mFullQuality) return;
  glGetIntegerv(GL_MAX_SAMPLES, &mSamples);
  mSamples = std::min(mSamples, kWantedSamples);
}

void Device::CreateSamplers(bool anisotropic) {
  const GLint reduction = mFullQuality ? GL_LINEAR_MIPMAP_LINEAR : GL_LINEAR_MIPMAP_NEAREST;
  for (const Filter filter : {Filter::kSmooth, Filter::kNearest}) {
    for (const Wrap wrap : {Wrap::kClamp, Wrap::kRepeat}) {
      GlName& sampler = mSamplers[static_cast<int>(filter)][static_cast<int>(wrap)];
      sampler = GlName(GlName::Kind::kSampler);
      const GLuint name = sampler.Get();
      const bool smooth = filter == Filter::kSmooth;
      const GLint edge = wrap == Wrap::kRepeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
      glSamplerParameteri(name, GL_TEXTURE_WRAP_S, edge);
      glSamplerParameteri(name, GL_TEXTURE_WRAP_T, edge);
      glSamplerParameteri(name, GL_TEXTURE_MAG_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
      glSamplerParameteri(name, GL_TEXTURE_MIN_FILTER, smooth ? reduction : GL_NEAREST);
      glSamplerParameterf(name, GL_TEXTURE_LOD_BIAS, kSharpnessBias);
      if (smooth && anisotropic) {
        glSamplerParameterf(name, GL_TEXTURE_MAX_ANISOTROPY_EXT, kAnisotropy);
      }
    }
  }
}

void Device::SetProjection(const Matrix44& projection) {
  for (size_t row = 0; row < projection.size(); ++row) {
    mUniforms.Set(Uniforms::kProjection, row, projection[row]);
  }
}

Matrix44 Device::Projection() const {
  Matrix44 projection;
  for (size_t row = 0; row < projection.size(); ++row) {
    projection[row] = mUniforms.Get(Uniforms::kProjection, row);
  }
  return projection;
}

void Device::SetModelView(const Matrix34& modelView) {
  for (size_t row = 0; row < modelView.size(); ++row) {
    mUniforms.Set(Uniforms::kModelView, row, modelView[row]);
  }
}

void Device::SetTexMatrix(int texCoord, const Matrix34& matrix) {
  mUniforms.Set(Uniforms::kTexMatrices, 2 * texCoord, matrix[0]);
  mUniforms.Set(Uniforms::kTexMatrices, 2 * texCoord + 1, matrix[1]);
}

template <class T>
void Device::SetKey(T ProgramKey::*field, const T& value) {
  if (mKey.*field == value) return;
  mKey.*field = value;
  mProgram = nullptr;
}

void Device::SetReflectNormals(bool reflect) { SetKey(&ProgramKey::reflectNormals, reflect); }

void Device::SetLight(int slot, const Light& light) {
  mLights.at(slot) = light;
  UploadLights();
}

void Device::EnableLights(unsigned mask, bool attenuate) {
  if (mask == mLightMask && attenuate == mAttenuateLights) return;
  mLightMask = mask;
  mAttenuateLights = attenuate;
  UploadLights();
}

// Lights that are off shine black, so that changing their number compiles no new program.
void Device::UploadLights() {
  constexpr float kMinDistance = 1e-6f;
  for (size_t slot = 0; slot < mLights.size(); ++slot) {
    const Light light = (mLightMask >> slot & 1) ? mLights[slot] : Light{};
    const float half = std::max(light.halfDistance, kMinDistance);
    const auto [x, y, z] = light.position;
    mUniforms.Set(Uniforms::kLights, 2 * slot, ToVec4(light.color, light.intensity));
    mUniforms.Set(Uniforms::kLights, 2 * slot + 1,
                  {x, y, z, mAttenuateLights ? 1 / (half * half) : 0});
  }
}

void Device::SetChannelColors(Color material, Color ambient) {
  mUniforms.Set(Uniforms::kColors, 0, ToVec4(material));
  mUniforms.Set(Uniforms::kColors, 1, ToVec4(ambient));
}

void Device::SetShading(const Shading& shading) {
  SetKey(&ProgramKey::shading, shading);
  SetKey(&ProgramKey::video, ProgramKey::Video::kNone);
}

void Device::SetConstant(int stage, Color color) {
  mUniforms.Set(Uniforms::kConstants, stage, ToVec4(color));
}

void Device::SetTexture(int map, Texture& texture, Wrap wrap, Filter filter) {
  glActiveTexture(GL_TEXTURE0 + map);
  (texture.IsEmpty() ? mBlankTexture : texture).Bind();
  glBindSampler(map, mSamplers[static_cast<int>(filter)][static_cast<int>(wrap)].Get());
}

void Device::SetFog(const std::optional<Fog>& fog) {
  SetKey(&ProgramKey::fog, fog.has_value());
  if (!fog) return;
  Uniforms::Vec4 tests = mUniforms.Get(Uniforms::kPixelTests, 1);
  tests[0] = fog->start;
  tests[1] = fog->end == fog->start ? 0 : 1 / (fog->end - fog->start);
  mUniforms.Set(Uniforms::kPixelTests, 0, ToVec4(fog->color));
  mUniforms.Set(Uniforms::kPixelTests, 1, tests);
}

void Device::SetAlphaCut(std::optional<uint8_t> threshold) {
  SetKey(&ProgramKey::alphaCut, threshold.has_value());
  if (!threshold) return;
  Uniforms::Vec4 tests = mUniforms.Get(Uniforms::kPixelTests, 1);
  // Half a step up, so that the comparison is the one between the two values as bytes.
  tests[2] = (*threshold + 0.5f) / 255;
  mUniforms.Set(Uniforms::kPixelTests, 1, tests);
}

void Device::SetDepthMode(DepthMode mode) {
  if (mode == mDepthMode) return;
  mDepthMode = mode;
  Enable(GL_DEPTH_TEST, mode != DepthMode::kOff);
  glDepthFunc(mode == DepthMode::kWrite ? GL_ALWAYS : GL_LEQUAL);
  ApplyWriteMasks();
}

void Device::SetBlend(Blend blend) {
  if (blend == mBlend) return;
  mBlend = blend;
  const BlendFunction function = ToFunction(blend);
  Enable(GL_BLEND, blend != Blend::kReplace);
  glBlendFunc(function.source, function.destination);
  glBlendEquation(function.equation);
}

void Device::SetAlphaWrite(bool write) {
  if (write == mAlphaWrite) return;
  mAlphaWrite = write;
  ApplyWriteMasks();
}

void Device::ApplyWriteMasks() const {
  glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, mAlphaWrite);
  glDepthMask(mDepthMode == DepthMode::kTestAndWrite || mDepthMode == DepthMode::kWrite);
}

void Device::SetCull(bool cull) {
  if (cull == mCull) return;
  mCull = cull;
  Enable(GL_CULL_FACE, cull);
}

void Device::SetMirrored(bool mirrored) {
  if (mirrored == mMirrored) return;
  mMirrored = mirrored;
  glFrontFace(mirrored ? GL_CW : GL_CCW);
}

void Device::SetFlat(const Shading& shading, Blend blend) {
  SetShading(shading);
  SetBlend(blend);
  SetReflectNormals(false);
  SetFog(std::nullopt);
  SetAlphaCut(std::nullopt);
  SetDepthMode(DepthMode::kOff);
  SetCull(false);
}

bool Device::IsOutOfView(const Geometry::Bounds& bounds) const {
  // Its rows make clip coordinates. In view, x and y lie between -w and w, and z between -w and 0.
  Matrix44 toClip = Projection();
  for (MatrixRow& row : toClip) {
    const MatrixRow view = std::exchange(row, {0, 0, 0, row[3]});
    for (int axis = 0; axis < 3; ++axis) {
      const MatrixRow& modelView = mUniforms.Get(Uniforms::kModelView, axis);
      for (int i = 0; i < 4; ++i) row[i] += view[axis] * modelView[i];
    }
  }
  const auto& [x, y, z, w] = toClip;
  const auto isBeyond = [&](const MatrixRow& row, float sign, float wShare) {
    float inside = wShare * w[3] + sign * row[3];
    for (int i = 0; i < 3; ++i) {
      const float slope = wShare * w[i] + sign * row[i];
      inside += slope * bounds.middle[i] + std::abs(slope) * bounds.reach[i];
    }
    return inside < 0;
  };
  return isBeyond(x, 1, 1) || isBeyond(x, -1, 1) || isBeyond(y, 1, 1) || isBeyond(y, -1, 1) ||
         isBeyond(z, 1, 1) || isBeyond(z, -1, 0);
}

void Device::PrepareDraw() {
  if (!mTargetApplied) ApplyTarget();
  if (!mProgram) {
    const auto [entry, isNew] = mPrograms.try_emplace(mKey, mKey);
    mTotals.programsCompiled += isNew;
    mProgram = &entry->second;
    mProgram->Use();
  }
  mProgram->Update(mUniforms);
  if (++mTotals.draws % kDrawsPerBatch == 0 && mIsSoftware) glFlush();
}

void Device::Draw(Geometry& geometry) {
  if (!geometry.IsDrawable(geometry.mVertices.size()) || IsOutOfView(geometry.GetBounds())) return;
  PrepareDraw();
  geometry.Bind();
  glDrawRangeElements(GL_TRIANGLES, 0, geometry.mHighestIndex,
                      static_cast<GLsizei>(geometry.mIndices.size()), GL_UNSIGNED_SHORT, nullptr);
}

void Device::Draw(Geometry& geometry, std::span<const Vertex> vertices) {
  if (!geometry.IsDrawable(vertices.size())) return;
  PrepareDraw();
  geometry.Bind();
  const int first = mStream.Append(vertices);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, geometry.mIndexBuffer.Get());
  glDrawRangeElementsBaseVertex(GL_TRIANGLES, 0, geometry.mHighestIndex,
                                static_cast<GLsizei>(geometry.mIndices.size()), GL_UNSIGNED_SHORT,
                                nullptr, first);
}

void Device::DrawQuads(std::span<const Vertex> vertices) {
  const size_t numQuads = vertices.size() / 4;
  if (numQuads == 0) return;
  PrepareDraw();
  const int first = mStream.Append(vertices);
  mStream.BindQuadIndices(numQuads);
  glDrawRangeElementsBaseVertex(GL_TRIANGLES, 0, static_cast<GLuint>(numQuads * 4 - 1),
                                static_cast<GLsizei>(numQuads * 6), GL_UNSIGNED_INT, nullptr,
                                first);
}

void Device::DrawTriangles(std::span<const Vertex> vertices) {
  DrawInOrder(GL_TRIANGLES, vertices);
}

void Device::DrawLines(std::span<const Vertex> vertices) { DrawInOrder(GL_LINES, vertices); }

void Device::DrawInOrder(uint32_t primitive, std::span<const Vertex> vertices) {
  if (vertices.empty()) return;
  PrepareDraw();
  glDrawArrays(primitive, mStream.Append(vertices), static_cast<GLsizei>(vertices.size()));
}

void Device::DrawVideo(VideoFrame& frame, const Rect& area) {
  using Video = ProgramKey::Video;
  const bool grey = frame.chromaBlue.IsEmpty() || frame.chromaRed.IsEmpty();
  Shading shading;
  shading.AddTexGen(TexGen::kUv);
  SetFlat(shading, Blend::kReplace);
  SetKey(&ProgramKey::video, grey ? Video::kGrey : Video::kColor);
  SetDepthMode(DepthMode::kWrite);
  SetAlphaWrite(true);
  SetTexture(0, frame.luma);
  SetTexture(1, frame.chromaBlue);
  SetTexture(2, frame.chromaRed);
  DrawQuads(MakeQuad(area));
}

}  // namespace platform::gpu
