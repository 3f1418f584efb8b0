#pragma once

#include <cstddef>
#include <string_view>

// Heaps are names and counters over malloc: they say where raw buffers go and limit nothing.
// They are "main", "fast" and "server_login". Every function is safe on any thread.

/// A block charged to this thread's current heap. `align` is a power of two, or 0 for malloc's.
void* MemAlloc(size_t size, size_t align = 0);
/// Keeps the block's contents, alignment and heap; a null block is a new one.
void* MemRealloc(void* block, size_t size);
/// Accepts null.
void MemFree(void* block);
size_t MemAllocSize(const void* block);

inline constexpr int kNoHeap = -1;

int MemNumHeaps();
/// kNoHeap when there is none of that name.
int MemFindHeap(std::string_view name);
const char* MemHeapName(int heap);
/// The heap's nominal size in bytes.
int MemHeapSize(int heap);

struct FreeBlockStats {
  int count = 0;
  int totalBytes = 0;
  int largestBytes = 0;
};

/// What is left of the heap's nominal size, as one block.
FreeBlockStats MemFreeBlockStats(int heap);

/// Makes a heap current for this thread until the matching pop. kNoHeap keeps the current one.
void MemPushHeap(int heap);
void MemPopHeap();

/// Makes a heap current until the end of the scope.
class ScopedHeap {
 public:
  explicit ScopedHeap(std::string_view name) { MemPushHeap(MemFindHeap(name)); }
  ~ScopedHeap() { MemPopHeap(); }
  ScopedHeap(const ScopedHeap&) = delete;
  ScopedHeap& operator=(const ScopedHeap&) = delete;
};
