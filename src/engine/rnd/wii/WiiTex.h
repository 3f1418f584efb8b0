#pragma once

#include <array>
#include <optional>
#include <span>

#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/wii/WiiDrawTarget.h"
#include "engine/rnd/wii/WiiSurfacePair.h"
#include "platform/gpu/Shading.h"
#include "platform/gpu/Texture.h"

/// The texture of the back end. It gives the device its bitmap as plain pixels, or shows what was
/// drawn, which has the sharpness of the window, whatever the texture's own size.
class WiiTex : public RndTex, public WiiDrawTarget {
 public:
  ~WiiTex() override;

  /// Gives a view of the stored image, compressed or not; or a copy of what the device drew.
  void LockBitmap(RndBitmap& bitmap, int flags) override;
  void UnlockBitmap() override;

  /// Loads it on a map. A texture whose sides are not powers of two never repeats.
  void Select(int map, platform::gpu::Wrap wrap = platform::gpu::Wrap::kClamp,
              platform::gpu::Filter filter = platform::gpu::Filter::kSmooth);
  /// How a stage must read it.
  platform::gpu::Swizzle Swizzle() const;
  /// It has no colour of its own, only coverage.
  bool IsAlphaOnly() const { return Bitmap().Order() & kAlphaOnlyOrder; }
  bool HasAlphaBitmap() const { return Bitmap().AlphaDxt(); }

  /// Draws on a surface of the texture's own, which starts out clear.
  void MakeDrawTarget() override { WiiDrawTarget::MakeDrawTarget(); }
  /// Makes room for what will be drawn into a texture that is there for that, unless it has some.
  void PrepareTarget();
  /// Shows what was drawn into the texture itself, or else takes a copy of its width and height
  /// from the top left of whatever is being drawn into.
  void CopyContent(bool clear) override;

  /// Where the next frame of a movie texture goes, as tiled DXT1. Empty for any other texture.
  std::span<uint8_t> GetMovieLoadingFramePtr();
  /// Shows that frame.
  void MovieSwapFrames();

 protected:
  void PresyncBitmap() override;
  void SyncBitmap() override;

 private:
  static constexpr uint32_t kAlphaOnlyOrder = 0x100;

  void MakeCurrent() override;
  void Upload(const RndBitmap& bitmap, platform::gpu::Texture::Mipmaps mipmaps);
  void ReadBack(RndBitmap& bitmap);
  void CopyFullScreen();
  bool IsScreenCopy() const { return GetType() & kBackBuffer; }

  platform::gpu::Texture& Shown() { return mShowsDrawing ? *mDrawing->Shown() : mTexture; }

  platform::gpu::Texture mTexture;
  /// Made when it is first a draw target.
  std::optional<WiiSurfacePair> mDrawing;
  bool mShowsDrawing = false;
  /// The one being filled, then the one shown.
  std::array<RndBitmap, 2> mMovieFrames;
  int mLockFlags = 0;
};
