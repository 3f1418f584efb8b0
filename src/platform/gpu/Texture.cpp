#include "platform/gpu/Texture.h"

#include <epoxy/gl.h>

#include <algorithm>

namespace platform::gpu {
namespace {

/// Smaller levels would mix neighbouring pictures of an atlas.
constexpr GLint kLastMipLevel = 6;

}  // namespace

void Texture::SetPixels(Size size, std::vector<Color> pixels, Mipmaps mipmaps) {
  mSize = size;
  mMipmaps = mipmaps;
  mWaitingPlane.clear();
  mWaitingPixels = std::move(pixels);
  mWaitingPixels.resize(size.Area());
}

void Texture::SetPlane(Size size, std::span<const uint8_t> rows, int pitch) {
  mSize = size;
  mMipmaps = Mipmaps::kNone;
  mWaitingPixels.clear();
  mWaitingPlane.resize(size.Area());
  for (size_t y = 0; y < static_cast<size_t>(size.height); ++y) {
    std::ranges::copy(rows.subspan(y * pitch, size.width), &mWaitingPlane[y * size.width]);
  }
}

void Texture::Bind() {
  BindName();
  if (!mWaitingPixels.empty()) {
    Store(GL_RGBA, mWaitingPixels.data());
    mWaitingPixels = std::vector<Color>();
  } else if (!mWaitingPlane.empty()) {
    Store(GL_RED, mWaitingPlane.data());
    // A plane is replaced every frame, so its memory is kept.
    mWaitingPlane.clear();
  }
}

void Texture::BindForCopy(Size size) {
  mSize = size;
  mMipmaps = Mipmaps::kNone;
  mWaitingPixels.clear();
  mWaitingPlane.clear();
  BindName();
  Store(GL_BGRA, nullptr);
}

void Texture::BindName() {
  if (!mName) mName = GlName(GlName::Kind::kTexture);
  glBindTexture(GL_TEXTURE_2D, mName.Get());
}

void Texture::Store(uint32_t format, const void* pixels) {
  if (mSize != mStoredSize || format != mStoredFormat) {
    // Without a size, the format of the pixels decides how they are stored.
    const GLint stored = format == GL_RED ? GL_R8 : GL_RGBA;
    glTexImage2D(GL_TEXTURE_2D, 0, stored, mSize.width, mSize.height, 0, format, GL_UNSIGNED_BYTE,
                 pixels);
    mStoredSize = mSize;
    mStoredFormat = format;
  } else if (pixels) {
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, mSize.width, mSize.height, format, GL_UNSIGNED_BYTE,
                    pixels);
  }
  const bool mipmapped = mMipmaps == Mipmaps::kGenerate;
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, mipmapped ? kLastMipLevel : 0);
  if (mipmapped) glGenerateMipmap(GL_TEXTURE_2D);
}

}  // namespace platform::gpu
