#pragma once

#include <cstdint>

#include "engine/rnd/PostProcessor.h"
#include "platform/gpu/Surface.h"
#include "platform/gpu/Texture.h"

/// Lets one picture of the world be drawn over several frames. The world has a surface of its own,
/// which keeps the slices drawn so far; the screen shows the last picture that was finished. The
/// back end owns it, and it runs after every other post-processor.
class WiiSplitPostProc : public PostProcessor {
 public:
  WiiSplitPostProc();
  ~WiiSplitPostProc() override;

  platform::gpu::Surface& World() { return mWorld; }

  /// Starts a new picture or resumes one, as the frame's commands say. The world is the target.
  void BeginWorld();
  void DoPost() override;
  float Priority() const override { return 10.0f; }
  /// Covers the screen with the finished picture, adjusted by the current settings' colours.
  void DrawFinalTex();
  /// Makes what is being drawn into transparent and far away, and keeps its colours.
  static void ClearAlpha();

 private:
  platform::gpu::Surface mWorld;
  platform::gpu::Texture mFinal;
  /// `mWorld` holds the first slice of a picture, unless its generation has changed since.
  bool mWorldValid = false;
  int mWorldGeneration = 0;
  bool mFinalValid = false;

  // Most menus have no world. These let them skip copying and drawing an empty one.
  uint64_t mDrawsAtBeginWorld = 0;
  bool mWorldBlank = true;
  bool mFinalBlank = true;
};
