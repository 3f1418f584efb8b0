#pragma once

#include <span>
#include <vector>

#include "platform/gpu/GlName.h"
#include "platform/gpu/Types.h"

namespace platform::gpu {

/// An image that stages can sample, given as pixels or copied from a surface by the device. Pixels
/// wait here until the texture is first drawn with, so filling it does not need the context.
class Texture {
 public:
  enum class Mipmaps : bool { kNone, kGenerate };

  /// `pixels` holds the rows from the top.
  void SetPixels(Size size, std::vector<Color> pixels, Mipmaps mipmaps);
  /// One value for each pixel, in rows `pitch` bytes apart. Samples hold it as red.
  void SetPlane(Size size, std::span<const uint8_t> rows, int pitch);

  bool IsEmpty() const { return mSize.Area() == 0; }

 private:
  friend class Device;
  friend class Surface;

  /// Binds to the active texture unit, uploading whatever waits.
  void Bind();
  /// Binds likewise and makes room for what is drawn or copied, in the window's own format: only
  /// then can a software renderer copy from one to another without drawing.
  void BindForCopy(Size size);
  void BindName();
  void Store(uint32_t format, const void* pixels);
  void StoreMipmaps();

  GlName mName;
  Size mSize;
  Size mStoredSize;
  uint32_t mStoredFormat = 0;
  Mipmaps mMipmaps = Mipmaps::kNone;
  std::vector<Color> mWaitingPixels;
  std::vector<uint8_t> mWaitingPlane;
};

/// A decoded movie picture. Without its two chroma planes it is grey.
struct VideoFrame {
  Texture luma;
  Texture chromaBlue;
  Texture chromaRed;
};

}  // namespace platform::gpu
