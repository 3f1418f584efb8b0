#pragma once

#include <atomic>
#include <cstddef>

namespace Dideze {

/// Routes the middleware's objects to the host's heap. Every block remembers the release function
/// of its time, so the hooks may change while blocks are alive. Safe on any thread.
class MemoryManager {
 public:
  using MallocFunction = void* (*)(size_t bytes);
  using FreeFunction = void (*)(void* block);

  /// Null stands for the C library's function.
  static inline std::atomic<MallocFunction> s_fcnMalloc = nullptr;
  static inline std::atomic<FreeFunction> s_fcnFree = nullptr;
  static inline std::atomic<bool> s_bIsMemoryFunctionSet = false;

  /// Sets the three values above. Two nulls go back to the C library.
  static void SetMemoryFunctions(MallocFunction allocate, FreeFunction release);

  /// Null when the heap is exhausted.
  static void* Allocate(size_t size);
  static void Free(void* payload);

  /// What a block holds before its payload. It keeps the payload aligned as the block is.
  static constexpr size_t GetHeaderSize() { return alignof(std::max_align_t); }
};

/// The same heap for C libraries. Blocks are zeroed; a size of 0 gives null.
extern "C" {
void* DidezeCRTAlloc(size_t size);
void* DidezeCRTCalloc(size_t count, size_t size);
void DidezeCRTFree(void* block);
}

}  // namespace Dideze
