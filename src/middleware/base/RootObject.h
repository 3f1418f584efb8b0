#pragma once

#include <cstddef>

#include "middleware/base/MemoryManager.h"

namespace Dideze {

/// Base of the middleware's heap objects: it places them on the host's heap.
class RootObject {
 public:
  static void* operator new(size_t size) noexcept { return MemoryManager::Allocate(size); }
  static void* operator new[](size_t size) noexcept { return MemoryManager::Allocate(size); }
  static void operator delete(void* object) { MemoryManager::Free(object); }
  static void operator delete[](void* objects) { MemoryManager::Free(objects); }
};

/// A RootObject that is deleted through a pointer to a base.
class VirtualRootObject : public RootObject {
 public:
  virtual ~VirtualRootObject() = default;
};

}  // namespace Dideze
