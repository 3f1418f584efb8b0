#pragma once

#include "platform/gpu/GlName.h"
#include "platform/gpu/Texture.h"
#include "platform/gpu/Types.h"

namespace platform::gpu {

/// Colour and depth to draw into. Callers measure it in logical units; how many pixels it has
/// follows the window. It keeps its contents until it is cleared or the window changes size.
class Surface {
 public:
  enum class Resolution : uint8_t {
    kPicture,  ///< as many pixels as the window's picture, whatever the logical size
    kScaled,   ///< a whole number of pixels for each unit, enough to look sharp in the picture
  };

  /// A scaled surface has no more pixels than this to a side, unless it has more units.
  static constexpr int kMaxScaledSide = 2560;

  Surface(Size logicalSize, Resolution resolution)
      : mLogicalSize(logicalSize), mResolution(resolution) {}

  Size LogicalSize() const { return mLogicalSize; }
  /// Nothing until the surface has been a target.
  Size PixelSize() const { return mPixelSize; }
  /// Changes whenever the surface loses its contents.
  int Generation() const { return mGeneration; }
  Rect Bounds() const {
    return {0, 0, static_cast<float>(mLogicalSize.width), static_cast<float>(mLogicalSize.height)};
  }

 private:
  friend class Device;

  /// Pixel rows run from the top, in surfaces as in textures. Only presenting turns them over.
  struct PixelBox {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;

    Size Extent() const { return {right - left, bottom - top}; }
  };

  struct Buffers {
    GlName framebuffer;
    /// Unless it is multisampled.
    Texture color;
    GlName multisampledColor;
    GlName depth;

    /// Leaves the framebuffer bound, and `color` to the active texture unit.
    void Create(Size size, int samples);
  };

  /// Makes the buffers that suit the picture. True when they are new, and so hold nothing yet.
  bool Fit(Size picture, int samples);
  PixelBox ToPixels(const Rect& area) const;
  /// A framebuffer with one sample for each pixel that holds the `planes` of `box`.
  uint32_t Resolve(const PixelBox& box, uint32_t planes);

  Size mLogicalSize;
  Resolution mResolution;
  Size mPixelSize;
  int mSamples = 0;
  int mGeneration = 0;
  Buffers mDrawn;
  /// Only where `mDrawn` is multisampled.
  Buffers mResolved;
};

}  // namespace platform::gpu
