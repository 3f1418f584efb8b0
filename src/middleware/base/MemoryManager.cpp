#include "middleware/base/MemoryManager.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>

namespace Dideze {

void MemoryManager::SetMemoryFunctions(MallocFunction allocate, FreeFunction release) {
  s_fcnMalloc = allocate;
  s_fcnFree = release;
  s_bIsMemoryFunctionSet = allocate && release;
}

void* MemoryManager::Allocate(size_t size) {
  if (size > SIZE_MAX - GetHeaderSize()) return nullptr;
  const MallocFunction allocate = s_fcnMalloc;
  const FreeFunction release = s_fcnFree;
  const size_t total = GetHeaderSize() + size;
  void* block = allocate ? allocate(total) : std::malloc(total);
  if (!block) return nullptr;
  std::memcpy(block, &release, sizeof release);
  return static_cast<std::byte*>(block) + GetHeaderSize();
}

void MemoryManager::Free(void* payload) {
  if (!payload) return;
  void* block = static_cast<std::byte*>(payload) - GetHeaderSize();
  FreeFunction release = nullptr;
  std::memcpy(&release, block, sizeof release);
  release ? release(block) : std::free(block);
}

void* DidezeCRTAlloc(size_t size) {
  void* block = size > 0 ? MemoryManager::Allocate(size) : nullptr;
  return block ? std::memset(block, 0, size) : nullptr;
}

void* DidezeCRTCalloc(size_t count, size_t size) {
  return size > 0 && count <= SIZE_MAX / size ? DidezeCRTAlloc(count * size) : nullptr;
}

void DidezeCRTFree(void* block) { MemoryManager::Free(block); }

}  // namespace Dideze
