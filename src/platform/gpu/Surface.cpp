#include "platform/gpu/Surface.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <cmath>

namespace platform::gpu {
namespace {

/// A scaled surface has one more pixel to the unit for every so many rows of the picture.
constexpr int kPictureRowsPerScale = 480;

Size ScaledSize(Size logical, Size picture) {
  const int wanted = (picture.height + kPictureRowsPerScale - 1) / kPictureRowsPerScale;
  const int allowed = Surface::kMaxScaledSide / std::max(logical.width, logical.height);
  const int scale = std::max(1, std::min(wanted, allowed));
  return {logical.width * scale, logical.height * scale};
}

GlName Attach(GLenum attachment, GLenum format, Size size, int samples) {
  GlName buffer(GlName::Kind::kRenderbuffer);
  glBindRenderbuffer(GL_RENDERBUFFER, buffer.Get());
  glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, size.width, size.height);
  glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, buffer.Get());
  return buffer;
}

}  // namespace

void Surface::Buffers::Create(Size size, int samples) {
  framebuffer = GlName(GlName::Kind::kFramebuffer);
  glBindFramebuffer(GL_FRAMEBUFFER, framebuffer.Get());
  if (samples > 0) {
    // As in a texture without a size: only like formats can be resolved.
    multisampledColor = Attach(GL_COLOR_ATTACHMENT0, GL_RGBA, size, samples);
  } else {
    color.BindForCopy(size);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, color.mName.Get(),
                           0);
  }
  depth = Attach(GL_DEPTH_ATTACHMENT, GL_DEPTH_COMPONENT24, size, samples);
}

bool Surface::Fit(Size picture, int samples) {
  const Size size =
      mResolution == Resolution::kPicture ? picture : ScaledSize(mLogicalSize, picture);
  if (size == mPixelSize && samples == mSamples) return false;
  mPixelSize = size;
  mSamples = samples;
  ++mGeneration;
  mResolved = {};
  if (samples > 0) mResolved.Create(size, 0);
  mDrawn.Create(size, samples);
  return true;
}

Surface::PixelBox Surface::ToPixels(const Rect& area) const {
  const auto scale = [](float units, int logical, int pixels) {
    return static_cast<int>(std::lround(static_cast<double>(units) * pixels / logical));
  };
  const auto across = [&](float x) { return scale(x, mLogicalSize.width, mPixelSize.width); };
  const auto down = [&](float y) { return scale(y, mLogicalSize.height, mPixelSize.height); };
  return {across(area.x), down(area.y), across(area.x + std::max(area.width, 0.0f)),
          down(area.y + std::max(area.height, 0.0f))};
}

uint32_t Surface::Resolve(const PixelBox& box, uint32_t planes) {
  if (!mResolved.framebuffer) return mDrawn.framebuffer.Get();
  glBindFramebuffer(GL_READ_FRAMEBUFFER, mDrawn.framebuffer.Get());
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, mResolved.framebuffer.Get());
  glBlitFramebuffer(box.left, box.top, box.right, box.bottom, box.left, box.top, box.right,
                    box.bottom, planes, GL_NEAREST);
  return mResolved.framebuffer.Get();
}

}  // namespace platform::gpu
