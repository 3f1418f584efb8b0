#pragma once

#include <cstdint>

namespace platform::gpu {

/// Owns one OpenGL object. Only the thread that holds the context can make one, but any thread can
/// let one go: the object is deleted when the next frame is presented, or dies with its context.
class GlName {
 public:
  enum class Kind : uint8_t {
    kBuffer,
    kFramebuffer,
    kProgram,
    kRenderbuffer,
    kSampler,
    kTexture,
    kVertexArray
  };

  GlName() = default;
  explicit GlName(Kind kind);
  GlName(GlName&& other) noexcept { Swap(other); }
  GlName& operator=(GlName other) noexcept {
    Swap(other);
    return *this;
  }
  ~GlName();

  uint32_t Get() const { return mName; }
  explicit operator bool() const { return mName != 0; }

  /// Deletes the objects that were let go. Needs the context.
  static void DeleteRetired();
  /// Leaves every object made so far to be destroyed with the context.
  static void ForgetContext();

 private:
  void Swap(GlName& other) noexcept;

  uint32_t mName = 0;
  Kind mKind = Kind::kBuffer;
  uint32_t mContext = 0;
};

}  // namespace platform::gpu
