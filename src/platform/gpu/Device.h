#pragma once

#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/gpu/Geometry.h"
#include "platform/gpu/Program.h"
#include "platform/gpu/Shading.h"
#include "platform/gpu/Surface.h"
#include "platform/gpu/Texture.h"
#include "platform/gpu/Types.h"

namespace platform {
class Window;
}

namespace platform::gpu {

/// Pixels in rows from the top.
struct Image {
  Size size;
  std::vector<Color> pixels;
};

/// Draws with the window's OpenGL context. A setting holds until it is set again. The renderer owns
/// the only one, and every call belongs to the thread that holds the context.
class Device {
 public:
  /// The value of the depth buffer where nothing has been drawn.
  static constexpr uint32_t kFarDepth = 0xFFFFFF;

  /// Counts since the device was made.
  struct Totals {
    uint64_t draws = 0;
    uint64_t programsCompiled = 0;
  };

  /// Antialiased edges and anisotropic filtering cost a software renderer several times its frame,
  /// and blending between mipmap levels a tenth of it.
  enum class Quality : uint8_t { kFullUnlessSoftware, kFull };

  explicit Device(Window& window, Quality quality = Quality::kFullUnlessSoftware);
  ~Device();

  const Totals& GetTotals() const { return mTotals; }

  /// For pictures simple enough that even a software renderer can antialias their edges. Others
  /// always do. A surface loses its contents over a change, when it is next the target.
  void SmoothEdges(bool smooth);

  // Surfaces.

  /// `surface` must live for as long as it is the target. Viewport and scissor are left as they
  /// are.
  void SetTarget(Surface& surface);
  const Surface* Target() const { return mTarget; }
  /// Both in the logical units of whichever surface is the target when something is drawn.
  void SetViewport(const Viewport& viewport);
  void SetScissor(const Rect& area);

  enum Planes : uint8_t { kRgb = 1, kAlpha = 2, kDepth = 4, kAllPlanes = 7 };
  /// Sets the target, or an area of it, to a colour and the farthest depth.
  void Clear(Color color, int planes = kAllPlanes, std::optional<Rect> area = {});
  /// What has been drawn on `surface`, until it is next drawn on.
  Texture& PictureOn(Surface& surface);
  /// Gives `texture` every pixel of an area of the target.
  void Copy(const Rect& area, Texture& texture);
  /// Gives `texture` an area of the target, averaged down to `size` pixels.
  void CopyReduced(const Rect& area, Size size, Texture& texture);
  /// The depth at a logical position of the target. Waits for all drawing so far.
  uint32_t PeekDepth(float x, float y);
  Image ReadPixels(Surface& surface);
  Image ReadPixels(Texture& texture);
  /// Shows `surface` in the window, and takes up the window's size for what is drawn next.
  void Present(Surface& surface);

  // Vertices.

  void SetProjection(const Matrix44& projection);
  Matrix44 Projection() const;
  /// From the model's space to view space, for positions and normals alike.
  void SetModelView(const Matrix34& modelView);
  /// The first two rows make the coordinate.
  void SetTexMatrix(int texCoord, const Matrix34& matrix);
  /// Replaces each normal by the direction of the view reflected about it.
  void SetReflectNormals(bool reflect);
  void SetLight(int slot, const Light& light);
  /// Bit i of `mask` turns slot i on.
  void EnableLights(unsigned mask, bool attenuate);
  void SetChannelColors(Color material, Color ambient);

  // Pixels.

  void SetShading(const Shading& shading);
  void SetConstant(int stage, Color color);
  /// An empty texture samples as transparent black.
  void SetTexture(int map, Texture& texture, Wrap wrap = Wrap::kClamp,
                  Filter filter = Filter::kSmooth);
  void SetFog(const std::optional<Fog>& fog);
  /// With a threshold, only pixels of greater alpha are drawn.
  void SetAlphaCut(std::optional<uint8_t> threshold);
  void SetDepthMode(DepthMode mode);
  void SetBlend(Blend blend);
  void SetAlphaWrite(bool write);
  /// Leaves out the triangles that run clockwise on the screen.
  void SetCull(bool cull);
  /// For a view through a mirror, in which front faces run the other way round.
  void SetMirrored(bool mirrored);
  /// Sets `shading` and `blend` for flat drawing: no fog, alpha cut, depth or culling.
  void SetFlat(const Shading& shading, Blend blend);

  // Drawing.

  /// Leaves out what lies wholly outside the viewport.
  void Draw(Geometry& geometry);
  /// Draws the triangles of `geometry` with `vertices` in the place of its own.
  void Draw(Geometry& geometry, std::span<const Vertex> vertices);
  /// Four vertices for each quad, three for each triangle, two for each line.
  void DrawQuads(std::span<const Vertex> vertices);
  void DrawTriangles(std::span<const Vertex> vertices);
  void DrawLines(std::span<const Vertex> vertices);
  /// Covers `area` with the frame and makes it nearest. Replaces all the pixel settings.
  void DrawVideo(VideoFrame& frame, const Rect& area);

 private:
  using PixelBox = Surface::PixelBox;
  class OutsideTarget;

  void CreateSamplers(bool anisotropic);
  void FitToWindow();
  void FitSurface(Surface& surface);
  void ApplyTarget();
  void ApplyWriteMasks() const;
  void UploadLights();
  bool IsOutOfView(const Geometry::Bounds& bounds) const;
  void PrepareDraw();
  void DrawInOrder(uint32_t primitive, std::span<const Vertex> vertices);
  void Blit(uint32_t framebuffer, const PixelBox& from, Texture& texture, Size size);
  template <class T>
  void SetKey(T ProgramKey::*field, const T& value);

  Window& mWindow;
  Size mPictureSize;
  const bool mIsSoftware;
  bool mFullQuality = false;
  int mSamples = 0;
  Totals mTotals;

  Surface* mTarget = nullptr;
  Viewport mViewport;
  Rect mScissor;
  /// Whether OpenGL has the target, viewport and scissor above.
  bool mTargetApplied = false;

  ProgramKey mKey;
  /// Null when `mKey` has changed since the last draw.
  Program* mProgram = nullptr;
  std::unordered_map<ProgramKey, Program, ProgramKey::Hash> mPrograms;
  Uniforms mUniforms;
  std::array<Light, kMaxLights> mLights{};
  unsigned mLightMask = 0;
  bool mAttenuateLights = false;

  DepthMode mDepthMode = DepthMode::kOff;
  Blend mBlend = Blend::kReplace;
  bool mAlphaWrite = true;
  bool mCull = false;
  bool mMirrored = false;

  VertexStream mStream;
  /// By filter, then by wrap.
  std::array<std::array<GlName, 2>, 2> mSamplers;
  Texture mBlankTexture;
  GlName mCopyFramebuffer{GlName::Kind::kFramebuffer};
  GlName mHalvingFramebuffer{GlName::Kind::kFramebuffer};
  /// The steps of a reduced copy, each half the size of the one before.
  std::array<Texture, 4> mHalvings;
};

}  // namespace platform::gpu
