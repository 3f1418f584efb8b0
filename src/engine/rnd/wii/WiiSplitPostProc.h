#pragma once

#include <cstdint>

#include "engine/rnd/PostProcessor.h"
#include "engine/rnd/wii/WiiSurfacePair.h"

class RndPostProc;

/// Lets one picture of the world be drawn over several frames. The world has surfaces of its own:
/// one keeps the slices drawn so far, and the other holds the last picture that was finished, which
/// the screen shows. The back end owns it, and it runs after every other post-processor.
class WiiSplitPostProc : public PostProcessor {
 public:
  WiiSplitPostProc();
  ~WiiSplitPostProc() override;

  /// Where the world is drawn at present.
  platform::gpu::Surface& World() { return mWorlds.Drawn(); }

  /// Lets the screen show the picture finished last. Must come before the world is the target.
  void ShowFinished();
  /// Starts a new picture or resumes one, as the frame's commands say. The world is the target.
  void BeginWorld();
  void DoPost() override;
  float Priority() const override { return 10.0f; }
  /// Covers the screen with the finished picture, adjusted by the current settings' colours.
  void DrawFinalTex();
  /// Draws with these settings once, on whatever is the target.
  void Prepare(RndPostProc& settings);
  /// Makes what is being drawn into transparent and far away, and keeps its colours. Flares that
  /// wait to know what hides them are told before.
  static void ClearAlpha();

 private:
  static void DrawAdjusted(platform::gpu::Texture& picture, const RndPostProc* settings);

  WiiSurfacePair mWorlds;
  /// World() holds the first slice of a picture, unless its generation has changed since.
  bool mWorldValid = false;
  int mWorldGeneration = 0;
  /// To show what it has just been given to draw, a software renderer would first have to finish
  /// it. By the next frame it has.
  const bool mShowsLate;
  /// World() holds a whole picture that the screen does not show yet.
  bool mFinished = false;
  bool mFinalValid = false;

  // Most menus have no world. These let them skip copying and drawing an empty one.
  uint64_t mDrawsAtBeginWorld = 0;
  bool mWorldBlank = true;
  bool mFinalBlank = true;
};
