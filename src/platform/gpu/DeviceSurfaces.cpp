#include <epoxy/gl.h>

#include <algorithm>

#include "platform/gpu/Device.h"
#include "platform/window/Window.h"

namespace platform::gpu {
namespace {

/// Copies bind their textures here, beyond the maps that stages sample.
constexpr GLenum kCopyUnit = GL_TEXTURE0 + kMaxMaps;

}  // namespace

/// While it lives, framebuffers may be rebound, and no scissor or write mask is in force.
class Device::OutsideTarget {
 public:
  explicit OutsideTarget(Device& device) : mDevice(device) {
    glDisable(GL_SCISSOR_TEST);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glDepthMask(GL_TRUE);
  }
  ~OutsideTarget() {
    mDevice.mTargetApplied = false;
    mDevice.ApplyWriteMasks();
  }

 private:
  Device& mDevice;
};

void Device::FitToWindow() {
  const PixelRect picture = mWindow.Picture();
  mPictureSize = {std::max(picture.width, 1), std::max(picture.height, 1)};
}

void Device::FitSurface(Surface& surface) {
  glActiveTexture(kCopyUnit);  // New buffers bind a texture.
  if (!surface.Fit(mPictureSize, mSamples)) return;
  const OutsideTarget scope(*this);
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

void Device::SetTarget(Surface& surface) {
  FitSurface(surface);
  mTarget = &surface;
  mTargetApplied = false;
}

void Device::SetViewport(const Viewport& viewport) {
  mViewport = viewport;
  mTargetApplied = false;
}

void Device::SetScissor(const Rect& area) {
  mScissor = area;
  mTargetApplied = false;
}

void Device::ApplyTarget() {
  const PixelBox viewport = mTarget->ToPixels(mViewport.area);
  const PixelBox scissor = mTarget->ToPixels(mScissor);
  glBindFramebuffer(GL_FRAMEBUFFER, mTarget->mDrawn.framebuffer.Get());
  glViewport(viewport.left, viewport.top, viewport.Extent().width, viewport.Extent().height);
  glDepthRange(mViewport.nearDepth, mViewport.farDepth);
  glEnable(GL_SCISSOR_TEST);
  glScissor(scissor.left, scissor.top, scissor.Extent().width, scissor.Extent().height);
  mTargetApplied = true;
}

void Device::Clear(Color color, int planes, std::optional<Rect> area) {
  const OutsideTarget scope(*this);
  glBindFramebuffer(GL_FRAMEBUFFER, mTarget->mDrawn.framebuffer.Get());
  if (area) {
    const PixelBox box = mTarget->ToPixels(*area);
    glEnable(GL_SCISSOR_TEST);
    glScissor(box.left, box.top, box.Extent().width, box.Extent().height);
  }
  const bool rgb = planes & kRgb;
  glColorMask(rgb, rgb, rgb, (planes & kAlpha) != 0);
  glClearColor(color.red / 255.0f, color.green / 255.0f, color.blue / 255.0f, color.alpha / 255.0f);
  glClear((planes & (kRgb | kAlpha) ? GL_COLOR_BUFFER_BIT : 0) |
          (planes & kDepth ? GL_DEPTH_BUFFER_BIT : 0));
}

Texture& Device::PictureOn(Surface& surface) {
  if (!surface.mResolved.framebuffer) return surface.mDrawn.color;
  const OutsideTarget scope(*this);
  surface.Resolve({0, 0, surface.mPixelSize.width, surface.mPixelSize.height}, GL_COLOR_BUFFER_BIT);
  return surface.mResolved.color;
}

void Device::Blit(uint32_t framebuffer, const PixelBox& from, Texture& texture, Size size) {
  glActiveTexture(kCopyUnit);
  texture.BindForCopy(size);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, mCopyFramebuffer.Get());
  glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                         texture.mName.Get(), 0);
  glBlitFramebuffer(from.left, from.top, from.right, from.bottom, 0, 0, size.width, size.height,
                    GL_COLOR_BUFFER_BIT, size == from.Extent() ? GL_NEAREST : GL_LINEAR);
}

void Device::Copy(const Rect& area, Texture& texture) {
  CopyReduced(area, mTarget->ToPixels(area).Extent(), texture);
}

void Device::CopyReduced(const Rect& area, Size size, Texture& texture) {
  PixelBox from = mTarget->ToPixels(area);
  if (from.Extent().Area() == 0 || size.Area() == 0) return;
  const OutsideTarget scope(*this);
  GLuint source = mTarget->Resolve(from, GL_COLOR_BUFFER_BIT);

  // A filtered copy reads only two pixels each way, so a greater reduction goes in steps.
  for (Texture& halving : mHalvings) {
    const Size extent = from.Extent();
    if (extent.width <= 2 * size.width && extent.height <= 2 * size.height) break;
    const Size half{std::max(extent.width / 2, size.width),
                    std::max(extent.height / 2, size.height)};
    Blit(source, from, halving, half);
    source = mHalvingFramebuffer.Get();
    from = {0, 0, half.width, half.height};
    glBindFramebuffer(GL_READ_FRAMEBUFFER, source);
    glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                           halving.mName.Get(), 0);
  }
  Blit(source, from, texture, size);
}

uint32_t Device::PeekDepth(float x, float y) {
  const PixelBox point = mTarget->ToPixels({x, y, 0, 0});
  const int left = std::clamp(point.left, 0, mTarget->mPixelSize.width - 1);
  const int top = std::clamp(point.top, 0, mTarget->mPixelSize.height - 1);
  const OutsideTarget scope(*this);
  glBindFramebuffer(GL_READ_FRAMEBUFFER,
                    mTarget->Resolve({left, top, left + 1, top + 1}, GL_DEPTH_BUFFER_BIT));
  uint32_t depth = 0;
  glReadPixels(left, top, 1, 1, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, &depth);
  return depth >> 8;
}

Image Device::ReadPixels(Surface& surface) {
  const Size size = surface.mPixelSize;
  Image image{size, std::vector<Color>(size.Area())};
  const OutsideTarget scope(*this);
  // Without this, a software driver can miss the clear of a frame in which nothing was drawn.
  glFinish();
  glBindFramebuffer(GL_READ_FRAMEBUFFER,
                    surface.Resolve({0, 0, size.width, size.height}, GL_COLOR_BUFFER_BIT));
  glReadPixels(0, 0, size.width, size.height, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
  return image;
}

Image Device::ReadPixels(Texture& texture) {
  Image image{texture.mSize, std::vector<Color>(texture.mSize.Area())};
  if (texture.IsEmpty()) return image;
  glActiveTexture(kCopyUnit);
  texture.Bind();
  glGetTexImage(GL_TEXTURE_2D, 0, GL_RGBA, GL_UNSIGNED_BYTE, image.pixels.data());
  return image;
}

void Device::Present(Surface& surface) {
  {
    const OutsideTarget scope(*this);
    const Size size = surface.mPixelSize;
    const PixelRect picture = mWindow.Picture();
    glBindFramebuffer(GL_READ_FRAMEBUFFER,
                      surface.Resolve({0, 0, size.width, size.height}, GL_COLOR_BUFFER_BIT));
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glClearColor(0, 0, 0, 1);
    if (picture != mWindow.Drawable()) glClear(GL_COLOR_BUFFER_BIT);
    glBlitFramebuffer(0, 0, size.width, size.height, picture.x, picture.y + picture.height,
                      picture.x + picture.width, picture.y, GL_COLOR_BUFFER_BIT, GL_NEAREST);
  }
  mWindow.Present();
  FitToWindow();
  if (mTarget) FitSurface(*mTarget);
  GlName::DeleteRetired();
}

}  // namespace platform::gpu
