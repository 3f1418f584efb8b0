#pragma once

#include <array>

#include "platform/gpu/Surface.h"
#include "platform/gpu/Texture.h"

/// One surface to draw on, while another shows what was drawn before. No pixel is copied, for which
/// a software renderer would have to finish all drawing first.
class WiiSurfacePair {
 public:
  WiiSurfacePair(platform::gpu::Size logicalSize, platform::gpu::Surface::Resolution resolution)
      : mSurfaces{platform::gpu::Surface(logicalSize, resolution),
                  platform::gpu::Surface(logicalSize, resolution)} {}

  platform::gpu::Surface& Drawn() { return mSurfaces[mDrawn]; }
  /// Shows what has been drawn, and turns to the other surface.
  void Flip();
  /// Null before the first flip.
  platform::gpu::Texture* Shown() const { return mShown; }

 private:
  std::array<platform::gpu::Surface, 2> mSurfaces;
  int mDrawn = 0;
  platform::gpu::Texture* mShown = nullptr;
};
