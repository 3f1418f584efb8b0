#pragma once

#include <cstdint>
#include <vector>

#include "middleware/base/threads/ThreadVariable.h"

namespace Dideze {

/// The remote caller on whose behalf a thread is acting.
struct SecurityContext {
  uint32_t principalID = 0;
  uint32_t connectionID = 0;
};

/// Keeps a stack of security contexts for each thread. Owned by the Core.
class SecurityContextManager {
 public:
  /// Null without a core.
  static SecurityContextManager* GetInstance();

  void Push(uint32_t pid, uint32_t cid) { mStack.GetRef().push_back({pid, cid}); }
  void Pop();

  /// 0 when the thread acts for nobody.
  uint32_t GetCurrentPID() const { return GetCurrent().principalID; }
  uint32_t GetCurrentCID() const { return GetCurrent().connectionID; }
  /// Also 0 without a core.
  static uint32_t StaticGetCurrentPID();
  static uint32_t StaticGetCurrentCID();

 private:
  SecurityContext GetCurrent() const;

  ThreadVariable<std::vector<SecurityContext>> mStack;
};

}  // namespace Dideze
