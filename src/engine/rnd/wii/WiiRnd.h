#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "engine/rnd/Rnd.h"
#include "engine/rnd/wii/GPUQueue.h"
#include "engine/rnd/wii/WiiDrawTarget.h"
#include "engine/rnd/wii/WiiMath.h"
#include "platform/gpu/Device.h"

class WiiSplitPostProc;

/// What a frame drew, for the overlay "stats".
struct NgStats {
  int faces = 0;
  int parts = 0;
  int partSys = 0;
  int regMeshes = 0;
  int mutMeshes = 0;
  int bones = 0;
  int mats = 0;
  int cams = 0;
  int lights = 0;
  int multiMesh = 0;
};

/// The renderer that draws into the window. It puts its own camera, mesh, material and other
/// classes in the place of the portable ones, so that scene files create those. The application
/// owns it, and whichever thread holds the window's context may use it.
///
/// A frame's world is drawn on a surface of its own, which is kWorldWidth logical pixels wide and
/// is shown on the screen by EndWorld. Both have all the pixels of the window.
class WiiRnd final : public Rnd, public WiiDrawTarget {
 public:
  static constexpr int kWorldWidth = 512;

  explicit WiiRnd(platform::Window& window);
  ~WiiRnd() override;

  void PreInit() override;
  void Init() override;
  void Terminate() override;
  DataNode Handle(DataArray* msg, bool warn) override;
  float UpdateOverlay(RndOverlay* overlay, float y) override;
  float YRatio() const override;
  void SetSync(int interval) override;

  /// Before Init, all it does is present the screen and clear it.
  void BeginDrawing() override;
  /// With `overScreen`, begins a frame that has no world and lies over what the screen holds. The
  /// caller presents it with CopyBuffer.
  void BeginDrawing(bool overScreen);
  /// Presents the frame at once: waiting for the next would show every note a frame late.
  void EndDrawing() override;
  /// Presents the screen now, and clears it.
  void CopyBuffer();
  void MakeDrawTarget() override { WiiDrawTarget::MakeDrawTarget(); }
  /// Hands the device all that a scene draws with, shown or not, so that no frame has to wait for
  /// it later. It takes as long as some slow frames, and belongs between two.
  void Prepare(ObjectDir* scene);
  /// That is wasted on a game whose frames are not drawn.
  void SetPreparing(bool preparing) { mPreparing = preparing; }
  /// The screen, which holds a frame until the next one begins.
  gpu::Image ReadScreen();

  void DrawRect(const Vtn::Rect& rect, const Vtn::Color& color, RndMat* mat,
                const Vtn::Color* right = nullptr, const Vtn::Color* bottom = nullptr) override;
  float DrawString(std::string_view text, const Vector2& position,
                   const Vtn::Color& color) override;
  void DrawLine(const Vector3& from, const Vector3& to, const Vtn::Color& color) override;
  /// Covers the screen. The caller sets the projection.
  void DrawBlackBackground();
  /// Shows a movie's frame in a rectangle of logical pixels. The caller sets the projection.
  void DrawVideo(gpu::VideoFrame& frame, const Vtn::Rect& rect);
  /// Sets the device up to draw without a material.
  void SetFlat(const gpu::Shading& shading, gpu::Blend blend);
  /// A textured quad with the device's present settings; by default over the whole frame.
  void DrawQuad(std::optional<Vtn::Rect> rect = {});

  /// The logical size of what is being drawn into: the world, the screen or a texture.
  gpu::Size FrameSize() const { return mDevice->Target()->LogicalSize(); }
  /// Positions become logical pixels of the frame, within the present viewport.
  void SetOrthoProj();
  /// Positions become logical pixels of the screen, and the viewport covers the whole target.
  void SetFullScrProj();
  /// Turns the device to `surface`, with the viewport over all of it.
  void SetSurface(gpu::Surface& surface);
  /// Sets both the viewport and the scissor.
  void SetViewport(const gpu::Viewport& viewport);
  /// Answers the flares' questions from the frame's depth, which must not be cleared before.
  void ResolvePointTests();
  /// The clear colour as the device takes it; what is cleared is transparent.
  gpu::Color DeviceClearColor() const;

  gpu::Device& Device() { return *mDevice; }
  WiiSplitPostProc& SplitPostProc() { return *mSplitPostProc; }
  GPUQueue& GPUMem() { return mGPUMem; }
  NgStats& Stats() { return *mCountedStats; }
  bool NewLighting() const { return mNewLighting; }
  bool PostProcessing() const { return mPostProcessing; }

  /// Whether the game considers itself idle. The desktop decides for itself when to dim the screen.
  void SetScreenDimming(bool dimming) { mScreenDimming = dimming; }

 private:
  void MakeCurrent() override;
  void DoWorldEnd() override;
  void DoPostProcess() override;

  void CreateScreen();
  void BeginFrame(bool overScreen);
  void SetInWorld(bool inWorld);
  void ResetStats();
  void PrintStats(RndOverlay& overlay);

  platform::Window& mWindow;
  std::unique_ptr<gpu::Device> mDevice;
  std::optional<gpu::Surface> mScreen;
  /// Exists from Init to Terminate.
  std::unique_ptr<WiiSplitPostProc> mSplitPostProc;
  GPUQueue mGPUMem;
  RndOverlay* mGPUMemOverlay = nullptr;
  std::vector<gpu::Vertex> mTextQuads;

  bool mInWorld = false;  ///< True from BeginDrawing until EndWorld.
  /// The frame lies over an earlier one, and its caller presents it.
  bool mOverScreen = false;
  bool mNewLighting = true;
  bool mPostProcessing = true;
  bool mScreenDimming = true;
  bool mPreparing = true;

  /// For the frames that draw the world's first slice, its second alone, and all others.
  std::array<NgStats, 3> mStats;
  NgStats* mCountedStats = &mStats.back();
};

/// Null unless the renderer is this back end.
extern WiiRnd* TheWiiRnd;

/// Draws in logical pixels of the frame until the end of the scope.
class WiiOrthoProj {
 public:
  WiiOrthoProj() : mSaved(TheWiiRnd->Device().Projection()) { TheWiiRnd->SetOrthoProj(); }
  WiiOrthoProj(const WiiOrthoProj&) = delete;
  ~WiiOrthoProj() { TheWiiRnd->Device().SetProjection(mSaved); }

 private:
  gpu::Matrix44 mSaved;
};
