#include "platform/gpu/Texture.h"

#include <epoxy/gl.h>

#include <algorithm>

namespace platform::gpu {
namespace {

/// Smaller levels would mix neighbouring pictures of an atlas.
constexpr GLint kLastMipLevel = 6;
/// Of one component, from a pixel to the next.
constexpr int kSmoothStep = 16;

/// Whether a reduced picture of it looks the same without mipmaps, for which a software renderer
/// pays at every pixel.
bool IsSmooth(Size size, const std::vector<Color>& pixels) {
  int largestStep = 0;
  const auto compare = [&](const Color& a, const Color& b) {
    largestStep = std::max({largestStep, std::abs(a.red - b.red), std::abs(a.green - b.green),
                            std::abs(a.blue - b.blue), std::abs(a.alpha - b.alpha)});
  };
  for (int y = 0; y < size.height; ++y) {
    const Color* row = &pixels[static_cast<size_t>(y) * size.width];
    for (int x = 0; x + 1 < size.width; ++x) compare(row[x], row[x + 1]);
    if (y + 1 == size.height) break;
    for (int x = 0; x < size.width; ++x) compare(row[x], row[x + size.width]);
  }
  return largestStep <= kSmoothStep;
}

Size Halved(Size size) { return {std::max(size.width / 2, 1), std::max(size.height / 2, 1)}; }

/// Each pixel is the average of those that it covers.
std::vector<Color> Reduce(Size from, const std::vector<Color>& pixels) {
  const Size to = Halved(from);
  const int right = from.width > 1 ? 1 : 0;
  const int below = from.height > 1 ? from.width : 0;
  std::vector<Color> reduced;
  reduced.reserve(to.Area());
  for (int y = 0; y < to.height; ++y) {
    for (int x = 0; x < to.width; ++x) {
      const Color* first = &pixels[static_cast<size_t>(2 * y) * from.width + 2 * x];
      const auto average = [&](uint8_t Color::*part) {
        const int sum =
            first->*part + first[right].*part + first[below].*part + first[right + below].*part;
        return static_cast<uint8_t>((sum + 2) / 4);
      };
      reduced.push_back({average(&Color::red), average(&Color::green), average(&Color::blue),
                         average(&Color::alpha)});
    }
  }
  return reduced;
}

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
    if (IsSmooth(mSize, mWaitingPixels)) mMipmaps = Mipmaps::kNone;
    Store(GL_RGBA, mWaitingPixels.data());
    if (mMipmaps == Mipmaps::kGenerate) StoreMipmaps();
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
  glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL,
                  mMipmaps == Mipmaps::kGenerate ? kLastMipLevel : 0);
}

// A software renderer would draw each level, and finish it before the next.
void Texture::StoreMipmaps() {
  Size size = mSize;
  for (GLint level = 1; level <= kLastMipLevel && size != Size{1, 1}; ++level) {
    mWaitingPixels = Reduce(size, mWaitingPixels);
    size = Halved(size);
    glTexImage2D(GL_TEXTURE_2D, level, GL_RGBA, size.width, size.height, 0, GL_RGBA,
                 GL_UNSIGNED_BYTE, mWaitingPixels.data());
  }
}

}  // namespace platform::gpu
