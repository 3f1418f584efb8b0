#include "engine/system/Memory.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "engine/system/Debug.h"

namespace {

constexpr int kMegabyte = 1 << 20;

struct Heap {
  const char* name;
  int size;
  std::atomic<int64_t> used = 0;
};

constinit std::array<Heap, 3> sHeaps{
    {{"main", 1024 * kMegabyte}, {"fast", 256 * kMegabyte}, {"server_login", 4 * kMegabyte}}};
thread_local std::vector<int> sHeapStack;

/// Lies just before each block.
struct Header {
  size_t size;
  uint32_t offset;  ///< From the start of the allocation to the block; also the block's alignment.
  int32_t heap;
};
static_assert(sizeof(Header) == alignof(std::max_align_t));

const Header& HeaderOf(const void* block) { return static_cast<const Header*>(block)[-1]; }

int CurrentHeap() { return sHeapStack.empty() ? 0 : sHeapStack.back(); }

bool IsHeap(int heap) { return heap >= 0 && heap < MemNumHeaps(); }

void* Allocate(size_t size, size_t align, int heap) {
  const size_t offset = std::max(align, sizeof(Header));
  const size_t total = (size + 2 * offset - 1) / offset * offset;
  auto* start = static_cast<std::byte*>(total > size ? std::aligned_alloc(offset, total) : nullptr);
  if (!start) Fatal("Out of memory: %d bytes from the heap \"%s\"", size, sHeaps[heap].name);
  new (start + offset - sizeof(Header)) Header{size, static_cast<uint32_t>(offset), heap};
  sHeaps[heap].used += static_cast<int64_t>(size);
  return start + offset;
}

}  // namespace

void* MemAlloc(size_t size, size_t align) { return Allocate(size, align, CurrentHeap()); }

void* MemRealloc(void* block, size_t size) {
  if (!block) return MemAlloc(size);
  const Header& old = HeaderOf(block);
  void* moved = Allocate(size, old.offset, old.heap);
  std::memcpy(moved, block, std::min(size, old.size));
  MemFree(block);
  return moved;
}

void MemFree(void* block) {
  if (!block) return;
  const Header& header = HeaderOf(block);
  sHeaps[header.heap].used -= static_cast<int64_t>(header.size);
  std::free(static_cast<std::byte*>(block) - header.offset);
}

size_t MemAllocSize(const void* block) { return block ? HeaderOf(block).size : 0; }

int MemNumHeaps() { return static_cast<int>(sHeaps.size()); }

int MemFindHeap(std::string_view name) {
  for (int heap = 0; heap < MemNumHeaps(); ++heap) {
    if (name == sHeaps[heap].name) return heap;
  }
  return kNoHeap;
}

const char* MemHeapName(int heap) { return IsHeap(heap) ? sHeaps[heap].name : ""; }

int MemHeapSize(int heap) { return IsHeap(heap) ? sHeaps[heap].size : 0; }

FreeBlockStats MemFreeBlockStats(int heap) {
  if (!IsHeap(heap)) return {};
  const int free = static_cast<int>(std::max<int64_t>(sHeaps[heap].size - sHeaps[heap].used, 0));
  return {.count = free > 0 ? 1 : 0, .totalBytes = free, .largestBytes = free};
}

void MemPushHeap(int heap) { sHeapStack.push_back(IsHeap(heap) ? heap : CurrentHeap()); }

void MemPopHeap() {
  if (!sHeapStack.empty()) sHeapStack.pop_back();
}
