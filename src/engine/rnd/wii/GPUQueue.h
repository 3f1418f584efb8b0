#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <type_traits>
#include <vector>

class TextStream;

/// Scratch memory that lasts until the next frame begins, for vertices that are computed afresh
/// each frame. It grows to the largest frame so far. The renderer's back end owns it.
class GPUQueue {
 public:
  void Init(size_t bytes);
  /// Takes everything back, first reporting the frame that ended to `report` if there is one.
  void Begin(TextStream* report);
  void End();

  /// Uninitialised room for `count` values.
  template <class T>
  std::span<T> Acquire(size_t count) {
    static_assert(std::is_trivially_copyable_v<T> && alignof(T) <= alignof(std::max_align_t));
    return {static_cast<T*>(AcquireBytes(count * sizeof(T))), count};
  }

 private:
  using Block = std::unique_ptr<std::byte[]>;

  void* AcquireBytes(size_t bytes);

  Block mBase;
  size_t mSize = 0;
  /// What this frame needed beyond `mSize`.
  std::vector<Block> mOverflow;
  int mRequests = 0;
  size_t mBytes = 0;
  size_t mMostBytes = 0;
};
